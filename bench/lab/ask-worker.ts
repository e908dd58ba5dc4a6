// Measures in a real browser: a module runs there as a worker and answers one message.
import { inLab } from './in-lab.ts';

/** `files` are served beside the repository's own, by their names. */
export const askWorker = <Answer>(
  module: string,
  message: unknown,
  files: Record<string, Buffer> = {},
): Promise<Answer> =>
  inLab(async (page) => {
    for (const [name, body] of Object.entries(files)) {
      await page.context().route(`**/${name}`, (route) => route.fulfill({ body }));
    }
    return page.evaluate(
      ([url, data]) =>
        new Promise<Answer>((resolve, reject) => {
          const worker = new Worker(url as string, { type: 'module' });
          worker.onmessage = (event) => resolve(event.data);
          worker.onerror = (event) => reject(new Error(event.message));
          worker.postMessage(data);
        }),
      [`/${module}`, message],
    );
  });
