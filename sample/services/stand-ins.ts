// Stand-ins for outside services, on a port of their own so that the browser's rules for other hosts
// apply. Each can be told to fail, and healed with "off":
//   POST /failure?service=aerial&mode=429
/** "special" is the failure that a service's readers treat in a way of its own. */
const FAILURES = ['off', 'refuse', 'slow', '429', '500', 'special'] as const;

const SLOW_MS = 20_000;

export interface StandIn {
  readonly name: string;
  isAsked(url: URL): boolean;
  answer(url: URL): Promise<Response>;
  special?(url: URL): Promise<Response>;
}

const pause = (waitMs: number) => new Promise((resolve) => setTimeout(resolve, waitMs));

export function createServices(
  standIns: readonly StandIn[],
): (request: Request) => Promise<Response> {
  const failures = new Map<string, (typeof FAILURES)[number]>();

  function control({ searchParams }: URL): Response {
    const service = standIns.find(({ name }) => name === searchParams.get('service'))?.name;
    const mode = FAILURES.find((failure) => failure === searchParams.get('mode'));
    if (service && mode) {
      failures.set(service, mode);
      return Response.json({ service, mode });
    }
    const known = { services: standIns.map(({ name }) => name), modes: FAILURES };
    return Response.json(known, { status: 400 });
  }

  async function serve(url: URL): Promise<Response> {
    const standIn = standIns.find((each) => each.isAsked(url));
    if (!standIn) return new Response('no such service', { status: 404 });
    const failure = failures.get(standIn.name) ?? 'off';
    switch (failure) {
      case 'refuse':
        return Response.error();
      case '429':
      case '500':
        return Response.json(
          { error: true, reason: 'sample failure' },
          { status: Number(failure) },
        );
      case 'slow':
        await pause(SLOW_MS);
        return standIn.answer(url);
      case 'special':
        return (standIn.special ?? standIn.answer)(url);
      default:
        return standIn.answer(url);
    }
  }

  return async (request) => {
    const url = new URL(request.url);
    if (url.pathname === '/failure' && request.method === 'POST') return control(url);
    const response = request.method === 'OPTIONS' ? new Response(null) : await serve(url);
    if (response.type === 'error') return response;
    const open = new Response(response.body, response);
    open.headers.set('access-control-allow-origin', '*');
    open.headers.set('access-control-allow-headers', '*');
    return open;
  };
}
