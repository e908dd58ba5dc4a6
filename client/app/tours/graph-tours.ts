// A tour of the tours' network in the tour view: its connections are put together as a tour, with one of its ways down.
import type { OpenName } from '../../core/address/open-name.ts';
import { t } from '../../core/language/i18n.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { TG_ROOT } from '../../extras/graph/graph-files.ts';
import type { GraphRows } from '../../finder/places/graph-rows.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { chainDoc, namePlaces } from '../../tour/chain/chain-document.ts';
import { buildChain, loadTourChain, type TourChain } from '../../tour/chain/tour-chain.ts';
import type { HighestLevel } from '../../tour/danger/tour-danger.ts';
import { pageCredit } from '../../tour/pages/page-credit.ts';
import { loadTourPage, summaryOf, type TourPage } from '../../tour/pages/tour-page.ts';
import { type WayDown, waysDown } from '../../tour/pages/ways-down.ts';
import type { TourAbout, TourExtras } from './tour-extras.ts';
import { type NetworkTourLink, writeTourLink } from './tour-link.ts';
import {
  type OthersTourOptions,
  type Patient,
  type ReadTour,
  TourRefusal,
  type TourStage,
} from './tour-stage.ts';
import type { OpenTour } from './tour-view.ts';
import { type ReadFile, untilWhole, worthTwoTries } from './whole-read.ts';

export interface GraphTourOptions extends OthersTourOptions {
  /** One of the page's ways down, else the usual one. */
  readonly downKey?: string | null;
}

export interface GraphTours {
  /** `region`: the network's folder. False when it can't be shown. */
  openGraphTourView(id: string, region: string, options?: GraphTourOptions): Promise<boolean>;
}

interface ReadPage {
  readonly link: NetworkTourLink;
  /** The folder, with a slash at its end. */
  readonly base: string;
  readonly page: TourPage;
  readonly chain: TourChain;
  /** Null for a network without names, undefined while they can't be read. */
  rows: GraphRows | null | undefined;
}

/** Nobody recorded it, which is told with it. */
const ASSUMED: Omit<WayDown, 'name'> = {
  key: 'assumed',
  origin: 'own',
  to: null,
  conns: [],
  evidence: 'assumed',
  records: 0,
};

function waysOf({ page, chain, rows }: ReadPage): TourAbout['ways'] {
  if (chain.descentAssumed) {
    return { list: [{ ...ASSUMED, name: t('the way up, reversed') }], selected: ASSUMED.key };
  }
  /** Where the page has but the id of the place that it leads to. */
  const nameOf = ({ name, to }: WayDown) =>
    name && name !== to ? name : rows?.places.get(to ?? '')?.name || t('descent');
  const list = waysDown(page).list.map((way) => ({ ...way, name: nameOf(way) }));
  return { list, selected: chain.downKey };
}

const documentOf = ({ page, chain, rows }: ReadPage, name: string): TourDocument | null =>
  chainDoc(page, chain, { name, placeOf: (place) => rows?.places.get(place) });

const named = (link: NetworkTourLink): OpenName => ({ kind: 'tour', id: writeTourLink(link) });

export interface GraphTourParts {
  /** The folder that holds `places/`. */
  readonly root: string;
  readonly extras: TourExtras;
  /** A network's table of places, null for none. Rejects while it can't be read. */
  needGraphRows(region: string): Promise<GraphRows | null>;
  /** For the lists of tours. */
  tellLevel(region: string, day: string, id: string, highest: HighestLevel): void;
  readonly readFile?: ReadFile;
}

export function createGraphTours(
  { view, show }: TourStage,
  { root, extras, needGraphRows, tellLevel, readFile }: GraphTourParts,
): GraphTours {
  async function readPage(link: NetworkTourLink, patient: Patient): Promise<ReadPage> {
    const { region, tour: id, downKey } = link;
    const base = `${root}/${TG_ROOT}/${region}/`;
    // A tour without the names of its places is far better than none.
    const readRows = worthTwoTries(() => needGraphRows(region));
    const found = await untilWhole(
      async (fetchJSON) => {
        const [page, index, rows] = await Promise.all([
          loadTourPage(id, fetchJSON, base),
          fetchJSON(`${base}index.json`, 'ski tour graph').catch(() => null),
          readRows(),
        ]);
        const options = {
          fetchJSON,
          base,
          downKey,
          index: index as { conn_tiles?: unknown } | null,
          placeAt: (place: string) => rows?.places.get(place) ?? null,
        };
        return page && { base, page, rows, chain: await loadTourChain(page, options) };
      },
      patient,
      readFile,
    );
    if (!found) throw new TourRefusal(t('tour not found'));
    return { link, ...found };
  }

  /** What the panel tells from now on, and the tour for the map. */
  function present(tour: OpenTour, known: ReadPage, { clock, isWanted }: Patient): ReadTour {
    const { base, page, chain, link } = known;
    const { region, tour: id } = link;
    const { up, down, missing } = chain;
    tour.title = page.name_src || page.name || tour.title;
    const document = documentOf(known, tour.title);
    if (!document) throw new Error('a tour without a way');
    if (missing.length) console.warn('the tour lacks connections', missing);
    const traverse = Boolean(page.shape?.includes('traverse'));
    tour.source = { traverse, difficulty: '', credit: pageCredit(page) };
    const about: TourAbout = {
      photos: tour.about?.photos,
      ways: waysOf(known),
      summary: summaryOf(page),
      ...(missing.length > 0 && { hasGaps: true }), // at an end, the line has no gap
    };
    tour.about = about;
    tour.way = (key) => {
      if (key !== about.ways?.selected) void takeWay(tour, known, key);
    };
    view.renderTourView();
    async function nameLater(): Promise<void> {
      const read = () => needGraphRows(region);
      known.rows = await untilAnswered(read, { clock, isWanted });
      const named = isWanted() && documentOf(known, tour.title);
      if (!named) return;
      namePlaces(document!, named);
      about.ways = waysOf(known);
      view.renderTourView();
    }
    return {
      start: [...up, ...down][0].coords[0],
      document() {
        const isUsual = chain.downKey === waysDown(page).defaultKey;
        // For the lists, which mean the usual way. Until the map takes this one, the panel tells of that before it.
        if (isUsual) tour.rated = (day, highest) => tellLevel(region, day, id, highest);
        return document;
      },
      source: tour.source,
      isCutByGround: true,
      opening() {
        extras.read(about, { base, page, isWanted });
        if (known.rows === undefined) nameLater().catch(() => {}); // nobody waits for them any more
      },
    };
  }

  /** All connections of all ways down have come with the page. */
  function takeWay(shown: OpenTour, { chain, ...known }: ReadPage, key: string) {
    const isUsual = key === waysDown(known.page).defaultKey;
    const name = named({ ...known.link, downKey: isUsual ? null : key });
    const tour = { ...shown, name, isKnown: true, rated: undefined };
    return show(tour, async (patient) => {
      const other = { ...chain, ...buildChain(known.page, chain.conns, key) };
      return present(tour, { ...known, chain: other }, patient);
    });
  }

  return {
    openGraphTourView(id, region, { downKey, name = '', isPlaced } = {}) {
      const link = { region, tour: id, downKey };
      const tour: OpenTour = {
        title: name,
        name: named(link),
        source: null,
      };
      const read = async (patient: Patient) =>
        present(tour, await readPage(link, patient), patient);
      return show(tour, read, { isPlaced });
    },
  };
}
