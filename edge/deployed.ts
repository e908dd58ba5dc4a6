// The entry module of the deployment.
import { type EdgeEnv, handle } from './worker.ts';

// biome-ignore lint/style/noDefaultExport: the platform looks for the handler there
export default {
  fetch: (request: Request, env: EdgeEnv) => handle(request, env, (asked) => fetch(asked)),
};
