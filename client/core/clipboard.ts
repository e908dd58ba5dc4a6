// Copies text, also where the browser keeps its clipboard out of reach.

/**
 * Answers whether the text reached the clipboard. Safari lets a page copy only right after a press: what a press
 * first asks the network for is given as a promise.
 */
export async function copyText(text: string | Promise<string>): Promise<boolean> {
  try {
    if (typeof text === 'string') await navigator.clipboard.writeText(text);
    else await navigator.clipboard.write([new ClipboardItem({ [PLAIN]: text.then(plain) })]);
    return true;
  } catch {
    return Promise.resolve(text).then(copyBySelection, () => false);
  }
}

const PLAIN = 'text/plain';
const plain = (text: string) => new Blob([text], { type: PLAIN });

/** For pages whose clipboard is out of reach. */
function copyBySelection(text: string): boolean {
  const field = document.createElement('textarea');
  field.value = text;
  field.style.cssText = 'position:fixed;opacity:0';
  document.body.append(field);
  field.select();
  try {
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
  }
}
