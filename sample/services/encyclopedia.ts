// An encyclopedia of the sample's best-known places: ids, articles in up to three languages, and a drawn
// picture for some.
import { ENCYCLOPEDIA_IDS } from '../places/gazetteer.ts';
import type { StandIn } from './stand-ins.ts';

type Lang = 'de' | 'it' | 'en';

/**
 * The languages under texts decide both which sitelinks are told and which articles are found. A
 * type replaces "standard" in the article's answer.
 */
interface Entry {
  readonly texts: Partial<Record<Lang, string>>;
  readonly hasPicture?: true;
  readonly type?: 'disambiguation' | 'no-extract';
}

/**
 * A key does three jobs: it is the name that ENCYCLOPEDIA_IDS leads to, the article's title in the
 * address, and the name in the picture's file. Changed here alone, a key no longer matches its id.
 */
const ENTRIES: Readonly<Record<string, Entry>> = {
  Innsbruck: {
    hasPicture: true,
    texts: {
      de: 'Innsbruck ist die Landeshauptstadt von Tirol und liegt im Inntal zwischen Nordkette und Patscherkofel. Vom Zentrum aus fährt eine Bahn bis auf über 2200 m. Die Stadt war zweimal Gastgeberin der Olympischen Winterspiele.',
      it: 'Innsbruck è il capoluogo del Tirolo e si trova nella valle dell’Inn. Dal centro una funivia sale a oltre 2200 m.',
      en: 'Innsbruck is the capital of Tyrol and lies in the Inn valley between steep ranges. From its centre a cable car climbs above 2,200 m. The city has hosted the Winter Olympics twice.',
    },
  },
  // Its name has other meanings too, and nobody has written of the village itself.
  Sölden: { type: 'disambiguation', texts: { de: 'Sölden steht für mehrere Orte.' } },
  Wildspitze: {
    hasPicture: true,
    texts: {
      de: 'Die Wildspitze ist der höchste Gipfel der Ötztaler Alpen und Nordtirols. Zwei Gipfel, der felsige Süd- und der vergletscherte Nordgipfel, sind durch einen Grat verbunden. Der übliche Anstieg führt von Vent über die Breslauer Hütte. Im Frühjahr ist sie ein beliebtes Ziel mit Ski.',
      en: 'The Wildspitze is the highest mountain of the Ötztal Alps and of North Tyrol. A ridge joins its rocky southern and its icy northern top. The usual way starts in Vent.',
    },
  },
  Zuckerhütl: {
    hasPicture: true,
    texts: {
      it: 'Il Pan di Zucchero è la cima più alta delle Alpi dello Stubai. Deve il nome alla sua forma.',
    },
  },
  Obergurgl: { type: 'no-extract', hasPicture: true, texts: { de: '' } },
  Neustift: {
    texts: {
      en: 'Neustift is the largest village of the Stubai valley. A glacier closes its end.',
    },
  },
};

/**
 * The path has to fit the first form in PICTURE, or the thumbnails that the articles point to are
 * not answered. Encoding keeps a slash in a name from ending that form's group too early.
 */
const pictureOf = (name: string) =>
  `/wikipedia/commons/thumb/a/ab/${encodeURIComponent(name)}.svg/640px-${encodeURIComponent(name)}.svg`;

/** Three ridges before a morning sky, of other shape for each name. */
function drawPicture(name: string): string {
  // The sum of the letters' codes, so a name gets the same picture at each request without
  // anything being stored.
  const seed = [...name].reduce((sum, letter) => sum + letter.charCodeAt(0), 0);
  const ridge = (base: number, height: number, colour: string) => {
    // Seventeen points 40 apart run from 0 to 640, which is the full width.
    const points = Array.from({ length: 17 }, (_, i) => {
      // The rise lies between 0 and 1.6, and y grows downwards. The ridge with base 250 and height
      // 110 can thus reach up to 250 - 176 = 74, still inside the picture.
      const rise = Math.abs(Math.sin(i * 1.7 + seed * base) + 0.6 * Math.sin(i * 0.6 + seed));
      return `${40 * i},${Math.round(base - height * rise)}`;
    });
    // The two lower corners close the line into an area, so that a ridge hides what was drawn
    // behind it.
    return `<polygon fill="${colour}" points="0,400 ${points.join(' ')} 640,400"/>`;
  };
  // Drawn from back to front: sky, far ridge, middle ridge, near ridge. In another order the far
  // ones would cover the near.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="640" height="400" viewBox="0 0 640 400">
<defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="#5d86b8"/><stop offset="1" stop-color="#f3dcc6"/></linearGradient></defs>
<rect width="640" height="400" fill="url(#sky)"/>
${ridge(250, 110, '#a9bdd4')}${ridge(310, 90, '#dfe8f1')}${ridge(380, 60, '#46586c')}</svg>`;
}

/**
 * The title is caught as it stands in the address, still percent-encoded.
 */
const SUMMARY = /^\/(de|it|en)\/api\/rest_v1\/page\/summary\/(.+)$/;
/**
 * Two kinds of address: a thumbnail as pictureOf writes it, with whatever size follows, and a file
 * by its name, as the P18 claim gives it. The name is in the first group or in the second.
 */
const PICTURE =
  /^(?:\/wikipedia\/commons\/thumb\/a\/ab\/([^/]+)\.svg\/|\/wiki\/Special:FilePath\/(.+)\.jpg$)/;

export const encyclopediaIds: StandIn = {
  name: 'wikidata',
  isAsked: ({ pathname }) => pathname === '/w/api.php',
  async answer({ searchParams }) {
    const id = searchParams.get('ids') ?? '';
    // The table leads from names to ids, so it is searched backwards. An id that is not in it
    // still gets an entity, but one without sitelinks and claims.
    const [name = ''] = Object.entries(ENCYCLOPEDIA_IDS).find(([, each]) => each === id) ?? [];
    const sitelinks = Object.fromEntries(
      Object.keys(ENTRIES[name]?.texts ?? {}).map((lang) => {
        const site = `${lang}wiki`;
        return [site, { site, title: name }];
      }),
    );
    const file = { mainsnak: { datavalue: { value: `${name}.jpg` } } };
    const claims = ENTRIES[name]?.hasPicture ? { P18: [file] } : {};
    return Response.json({ entities: { [id]: { id, sitelinks, claims } } });
  },
};

export const encyclopediaArticles: StandIn = {
  name: 'wikipedia',
  isAsked: ({ pathname }) => SUMMARY.test(pathname),
  async answer({ pathname, origin }) {
    const [, lang, title] = SUMMARY.exec(pathname) ?? [];
    const name = decodeURIComponent(title);
    // Both an unknown title and a language without a text end in the 404 below: Zuckerhütl is
    // found under "it", but not under "de".
    const entry = ENTRIES[name];
    const extract = entry?.texts[lang as Lang];
    if (extract === undefined) return Response.json({ type: 'not_found' }, { status: 404 });
    // Built on the asked origin, so that the picture is fetched from the same server as the
    // article.
    const source = `${origin}${pictureOf(name)}`;
    return Response.json({
      type: entry.type ?? 'standard',
      title: name,
      extract,
      ...(entry.hasPicture && {
        thumbnail: { source, width: 640, height: 400 },
        originalimage: { source, width: 640, height: 400 },
      }),
      content_urls: { desktop: { page: `${origin}/${lang}/wiki/${title}` } },
    });
  },
};

export const encyclopediaPictures: StandIn = {
  name: 'wikipedia-pictures',
  isAsked: ({ pathname }) => PICTURE.test(pathname),
  async answer({ pathname }) {
    const [, article, file] = PICTURE.exec(pathname) ?? [];
    // The pattern has matched in isAsked already, so one of the two groups is set.
    const name = decodeURIComponent(article ?? file);
    return new Response(drawPicture(name), { headers: { 'content-type': 'image/svg+xml' } });
  },
};
