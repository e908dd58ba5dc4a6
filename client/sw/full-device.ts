// Stores files on a device that may be full: what can be spared makes room.

/** Browsers count more than a file's own bytes. */
const ROOM = 2;

/** Answers how many bytes have gone. */
export type MakeRoom = (bytes: number) => Promise<number>;

/** Takes the body of the answer. */
export type Put = (
  cache: Cache,
  url: string,
  answer: Response,
  makeRoom: MakeRoom,
) => Promise<void>;

const isFull = (error: unknown) => (error as Error).name === 'QuotaExceededError';

export function createPut(): Put {
  /**
   * What went last made no room: browsers leave a device gigabytes for itself, and where those are short, all would go
   * for nothing. The first file that fits tells that it is over.
   */
  let isVain = false;

  return async (cache, url, answer, makeRoom) => {
    const { status, statusText, headers } = answer;
    const body = await answer.blob();
    const put = async () => {
      await cache.put(url, new Response(body, { status, statusText, headers }));
      isVain = false;
    };
    try {
      await put();
    } catch (error) {
      if (isVain || !isFull(error)) throw error;
      const bytes = ROOM * body.size;
      const goneBytes = await makeRoom(bytes);
      await put().catch((again: unknown) => {
        isVain = isFull(again) && goneBytes >= bytes;
        throw again;
      });
    }
  };
}
