// Stores files on a device that may be full: what can be spared makes room.

/** Browsers count more than a file's own bytes. */
const ROOM = 2;

export type MakeRoom = (bytes: number) => Promise<void>;

export async function putWithRoom(
  cache: Cache,
  url: string,
  answer: Response,
  makeRoom: MakeRoom,
): Promise<void> {
  const { status, statusText, headers } = answer;
  const body = await answer.blob();
  const file = () => new Response(body, { status, statusText, headers });
  try {
    await cache.put(url, file());
  } catch (error) {
    if ((error as Error).name !== 'QuotaExceededError') throw error;
    await makeRoom(ROOM * body.size);
    await cache.put(url, file());
  }
}
