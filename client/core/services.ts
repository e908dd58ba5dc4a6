// Where the outside services live: one record that the server writes into the page, so that a
// deployment, a test and a laptop without internet each name their own.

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
