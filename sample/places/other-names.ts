// What places are called in other languages: the search finds them by these too.
const TEXT = `
Ortler=Ortles|Weißkugel=Palla Bianca|Wilder Freiger=Cima Libera|Zuckerhütl=Pan di Zucchero|Hochfeiler=Gran Pilastro
Langkofel=Sassolungo|Hochwilde=L'Altissima|Übeltalferner=Vedretta di Malavalle
Wilde Kreuzspitze=Picco di Croce|Meran=Merano|Sterzing=Vipiteno|Brixen=Bressanone|Bozen=Bolzano|Bruneck=Brunico
Schlanders=Silandro|Mals=Malles|Naturns=Naturno|Reschen=Resia|Kurzras=Maso Corto|Sulden=Solda|Sarnthein=Sarentino
Gossensaß=Colle Isarco|St. Ulrich=Ortisei/Urtijëi|Moos in Passeier=Moso in Passiria|Pfelders=Plan in Passiria
St. Leonhard in Passeier=San Leonardo in Passiria|Brenner=Brennero|Timmelsjoch=Passo del Rombo|Jaufenpass=Passo Giovo
Vinschgau=Val Venosta|Passeiertal=Val Passiria|Ridnauntal=Val Ridanna|Reschensee=Lago di Resia|Vernagt=Lago di Vernago
Matterhorn=Cervino/Mont Cervin|Mont Blanc=Monte Bianco|Marmolada=Marmolata|Triglav=Tricorno|Monte Viso=Monviso
Monte Perdido=Mont Perdu|Vignemale=Viñamala|Canigou=Canigó|Trento=Trient|Aosta=Aoste|Chur=Coira/Coire
Bellinzona=Bellenz|Sion=Sitten|Villach=Beljak|Bled=Veldes|Luchon=Bagnères-de-Luchon|Vielha=Viella|Andorra=Andorre
`;

/**
 * Line breaks and bars both part the entries, so the text is trimmed first: an empty entry would
 * have no second half, and splitting that would throw. 'St. Ulrich=Ortisei/Urtijëi' becomes the
 * key 'St. Ulrich' with the list Ortisei, Urtijëi. Keys must be spelt just as the place's own
 * name, since the search words are looked up by it; of two equal keys the later would win.
 */
export const OTHER_NAMES: ReadonlyMap<string, readonly string[]> = new Map(
  TEXT.trim()
    .split(/[\n|]/)
    .map((entry) => entry.split('='))
    .map(([name, others]) => [name, others.split('/')]),
);
