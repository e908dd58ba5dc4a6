// Answers a data worker's requests from the phone's saved copies. There is no phone store yet, so
// every request goes to the network.
export {};
