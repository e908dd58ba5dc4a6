// Names the tour by its route as it is drawn, until a person gives it a name.
import { halfAlong } from '../../avalanche/day/line-levels.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { legs, nodes } from '../../route/document/read.ts';
import { titleIsAuto } from '../../route/document/title.ts';
import type { LegStatsRecord } from '../../route/stats/leg-stats.ts';
import type { NamedPlace } from '../../tour/name/labels.ts';
import { type LegFacts, legFacts } from '../../tour/name/leg-facts.ts';
import { nameDoc, nameTour, type TourNameResult } from '../../tour/name/name-tour.ts';
import { hazardStretch } from '../hazards/hazard-stretch.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import type { EditorContext, TourTitle } from '../rooms.ts';
import { isLookedAt } from '../state.ts';

/** So long a name waits for the huts and stops at the tour's ends. */
const PATIENCE_MS = 900;

const keyOf = ([lon, lat]: LonLat) => `${lon.toFixed(3)},${lat.toFixed(3)}`;

export function createTourTitle({ host, rooms, state }: EditorContext): TourTitle {
  /** Huts and stops around places that the route has come to. */
  const around = new Map<string, readonly NamedPlace[]>();
  let last: { readonly docId: string; readonly name: TourNameResult } | null = null;
  let named = '';
  let naming = 0;

  const ownName = () => (last?.docId === state.doc.velmora.id ? last.name : null);
  /** A tour that is only looked at keeps its name, whoever or whatever gave it. */
  const isGiven = () => isLookedAt(state);

  /** Made anew with all that is read of a leg. */
  const factsByStats = new WeakMap<LegStatsRecord, LegFacts>();
  function factsOf(leg: SampledRoute): LegFacts {
    const known = factsByStats.get(leg.stats) ?? legFacts(leg);
    factsByStats.set(leg.stats, known);
    return known;
  }

  function ends(): readonly LonLat[] {
    const main = legs(state.doc, 'main');
    const [first, end] = [main[0], main.at(-1)];
    if (!first || !end) return [];
    const line = end.geometry.coordinates;
    return [
      first.geometry.coordinates[0],
      end.properties.back ? line[0] : line[line.length - 1],
      ...nodes(state.doc).map(({ geometry }) => geometry.coordinates),
    ];
  }

  async function look(at: LonLat): Promise<void> {
    const found = await Promise.all([host.huts([at]), host.stops([at])]);
    around.set(keyOf(at), found.flat());
  }

  const places = (): readonly NamedPlace[] => [
    ...host.places(),
    ...ends().flatMap((at) => around.get(keyOf(at)) ?? []),
  ];

  /** For all of the day: where its halves differ, slopes are searched for the shown one alone. */
  function isSearched(): boolean {
    const main = legs(state.doc, 'main').map((leg) => rooms.legs.sample(leg));
    const [issue, stretch] = [host.danger.issue(), hazardStretch(main)];
    const isOfHalf = issue && stretch && halfAlong(issue, stretch);
    return main.every(({ danger }) => danger !== 'reading') && !isOfHalf;
  }

  /** What names depend on: the legs with what is known of them, and the names of their ends. */
  function routeKey(): string {
    const { doc } = state;
    const main = legs(doc, 'main').map((leg) => rooms.legs.sample(leg));
    return JSON.stringify([
      doc.velmora.id,
      isGiven(),
      isSearched(),
      main.map((leg) => [leg.id, leg.geomSig, factsOf(leg)]),
      nodes(doc).map(({ properties: { kind, name } }) => [kind, name]),
    ]);
  }

  function apply(): void {
    const { doc } = state;
    const docId = doc.velmora.id;
    const facts = legs(doc, 'main').map((leg) => factsOf(rooms.legs.sample(leg)));
    const prev = last?.docId === docId ? last.name : null;
    let name: TourNameResult | null;
    try {
      const known = { facts, places: places(), prev, isSearched: isSearched() };
      name = (isGiven() ? nameTour : nameDoc)(doc, known);
    } catch (error) {
      console.warn('naming the tour failed', error);
      return;
    }
    if (!name) return;
    last = { docId, name };
    host.onSummary();
    if (isGiven()) return;
    rooms.panel.showTitle();
    rooms.history.saveDraft();
  }

  return {
    apply,

    get tip() {
      return titleIsAuto(state.doc) ? (ownName()?.tip ?? '') : '';
    },

    get generated() {
      // It rates the main line, whose numbers do not show beside a variant's.
      const name = isGiven() && state.vid === 'main' && ownName();
      if (!name || name.empty) return null;
      // The first line is on the box that a tour of one's own is named in.
      return { ...name, tip: name.tip.slice(name.tip.indexOf('\n') + 1) };
    },

    async renew({ isForced = false } = {}) {
      rooms.panel.showTitle();
      const isNamed = () => !titleIsAuto(state.doc) && !isGiven();
      if (isNamed()) return;
      const { id } = state.doc.velmora;
      // What has changed is on the map and in the panel first.
      await new Promise<void>((goOn) => void host.runtime.after(0, goOn));
      const { doc } = state;
      if (doc.velmora.id !== id) return;
      const key = routeKey();
      if (isNamed() || (key === named && !isForced)) return;
      named = key;
      const own = ++naming;
      const isLatest = () => own === naming && state.doc.velmora.id === doc.velmora.id;
      const loading = Promise.all(
        ends()
          .filter((at) => !around.has(keyOf(at)))
          .map(look),
      );
      let isLate = true;
      await Promise.race([
        loading.then(() => {
          isLate = false;
        }),
        new Promise<void>((resolve) => void host.runtime.after(PATIENCE_MS, resolve)),
      ]);
      if (!isLatest()) return;
      apply();
      if (!isLate) return;
      await loading;
      if (isLatest()) apply();
    },
  };
}
