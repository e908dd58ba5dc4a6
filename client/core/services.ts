// Where the outside services live: one record that the server writes into the page, so that a
// deployment, a test and a laptop without internet each name their own.

/** An encyclopedia, whose articles and pictures are found by the ids of things. */
export interface EncyclopediaSites {
  /** Tells which articles an id has, and has a page for each. */
  readonly items: string;
  /** The articles of a language, whose code stands for "{lang}". */
  readonly articles: string;
  /** Where pictures come from, and the site of their file pages. */
  readonly pictures: readonly string[];
  readonly files: string;
}

/** Communities whose members' pictures stand beside tours; addresses without a final slash. */
export interface PhotoSites {
  /** Its folder of pictures, and the site with a page for each. */
  readonly camptocamp?: { readonly pictures: string; readonly site: string };
  /** Its picture hosts, each the next one's stand-in, and the site with a page for each tour. */
  readonly alpenvereinaktiv?: { readonly pictures: readonly string[]; readonly site: string };
}

/** A list of huts and shelters that others keep, with a page for each. */
export interface ShelterSite {
  readonly name: string;
  readonly site: string;
}

/** Live timetables of the Swiss railways and buses, and of South Tyrol's. */
export interface TimetableSites {
  readonly swiss?: string;
  readonly 'south-tyrol'?: string;
}

/** A network of webcams that keeps the pictures of past days, and what it is called. */
export interface WebcamSite {
  readonly root: string;
  readonly label: string;
}

/** Origins without a final slash; a service without one is not asked. */
export interface Services {
  /** Aerial pictures by quadkey. */
  aerial?: string;
  /** Satellite pictures, for where an aerial one is missing. */
  satellite?: string;
  /** Country orthophotos, by provider id. */
  orthophotos?: Readonly<Record<string, string>>;
  /** Position by IP address, to pick the mountain range of a first visit. */
  ipPosition?: string;
  /** Weather of a point by several models, and by each model's runs. */
  weather?: string;
  ensembles?: string;
  encyclopedia?: EncyclopediaSites;
  photos?: PhotoSites;
  shelters?: ShelterSite;
  /** Driving times by road, and journeys by bus and train. */
  driving?: string;
  transit?: string;
  /** What ski resorts say of their lifts and runs, each in a folder of its name. */
  liftStatus?: string;
  timetables?: TimetableSites;
  webcams?: WebcamSite;
  /** Takes field reports, one a POST as JSON, and answers with a status of success once it holds it. */
  reports?: string;
}

/** Id of the element that holds the record, as JSON. */
export const SERVICES_ID = 'services';

export function readServices(
  page: Pick<Document, 'getElementById'> = globalThis.document,
): Services {
  try {
    return JSON.parse(page.getElementById(SERVICES_ID)?.textContent ?? '') as Services;
  } catch {
    return {};
  }
}
