/** How far the avalanche danger of a stretch, or of a whole tour, is known. "unrated": nobody rates it. */
export type DangerKnown = 'known' | 'unrated' | 'reading' | 'unread';
