// The outside services as this machine's stand-ins offer them.
import { SERVICES_ID, type Services } from '../client/core/services.ts';

export const servicesAt = (origin: string): Services => ({
  aerial: origin,
  satellite: origin,
  orthophotos: Object.fromEntries(
    ['austria', 'swisstopo', 'italybz', 'bavaria', 'bw-dop20', 'ign'].map((id) => [id, origin]),
  ),
  ipPosition: origin,
  weather: origin,
  ensembles: origin,
  encyclopedia: {
    items: origin,
    articles: `${origin}/{lang}`,
    pictures: [origin],
    files: origin,
  },
  timetables: { swiss: origin, 'south-tyrol': origin },
  webcams: { root: origin, label: 'Sample webcams' },
  liftStatus: `${origin}/lifts`,
  photos: {
    camptocamp: { pictures: `${origin}/c2c-media`, site: `${origin}/c2c` },
    alpenvereinaktiv: {
      pictures: [0, 1, 2, 3].map((host) => `${origin}/img${host}`),
      site: `${origin}/ava`,
    },
  },
  driving: origin,
  transit: origin,
});

const MARKER = '<!-- services -->';

/** Files of the sample world name pictures by whole addresses. */
const WEBCAMS = '{webcams}';

/** Puts the record in the place that the built page keeps for it, and addresses where files name a service. */
export function withServices(text: string, services: Services): string {
  const json = JSON.stringify(services).replaceAll('<', '\\u003c');
  const element = `<script type="application/json" id="${SERVICES_ID}">${json}</script>`;
  return text
    .replace(MARKER, () => element)
    .replaceAll(WEBCAMS, () => services.webcams?.root ?? WEBCAMS);
}
