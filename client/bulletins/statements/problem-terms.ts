// How the services' languages name each avalanche problem. The forecast pipeline reads this very file:
// what follows the equals sign, without the last semicolon, has to stay strict JSON.
export const PROBLEM_WORDS = {
  "schema": "velmora.avalanche.problem-words.v1",
  "note":
    "Terms are folded (case, accents, ß) and matched from the start of a word, with a free end. The problems unspecified and dry_unspecified name nothing and have none.",
  "languages": ["de", "en", "fr", "it", "es", "ca", "sl"],
  "words": {
    "de": {
      "new_snow": ["Neuschnee", "Frischschnee", "Neuschneemenge"],
      "wind_slab": ["Triebschnee", "Windschnee"],
      "persistent_weak_layers": [
        "Altschnee",
        "Schwachschicht",
        "Bruchschicht",
        "Schwimmschnee",
        "Tiefenreif",
        "kantige Kristalle",
        "Oberflächenreif"
      ],
      "wet_snow": ["Nassschnee", "nass", "Durchfeuchtung", "Schmelzharsch", "Schmelze"],
      "gliding_snow": [
        "Gleitschnee",
        "Gleitschneelawine",
        "Gleitriss",
        "Gleitlawine",
        "Schneegleiten"
      ],
      "cornices": ["Wechte", "Schneewechte"]
    },
    "en": {
      "new_snow": ["new snow", "fresh snow", "recent snow"],
      "wind_slab": ["wind slab", "windslab"],
      "persistent_weak_layers": [
        "persistent weak layer",
        "weak layer",
        "old snow",
        "depth hoar",
        "surface hoar",
        "faceted"
      ],
      "wet_snow": ["wet snow", "moist snow", "wet loose"],
      "gliding_snow": ["glide", "gliding"],
      "cornices": ["cornice"]
    },
    "fr": {
      "new_snow": ["neige fraiche", "neige recente", "neige nouvelle"],
      "wind_slab": [
        "neige ventee",
        "neige soufflee",
        "plaque a vent",
        "plaques a vent",
        "plaque de vent",
        "plaques de vent",
        "congere"
      ],
      "persistent_weak_layers": [
        "sous-couche fragile",
        "sous-couches fragiles",
        "couche fragile",
        "couches fragiles",
        "vieille neige",
        "givre de profondeur",
        "grain a face"
      ],
      "wet_snow": ["neige humide", "neige mouillee", "humide", "ramollissement", "fonte"],
      "gliding_snow": [
        "glissement",
        "reptation",
        "plaque de fond",
        "plaques de fond",
        "avalanche de fond",
        "avalanches de fond"
      ],
      "cornices": ["corniche"]
    },
    "it": {
      "new_snow": ["neve fresca", "neve recente", "neve nuova"],
      "wind_slab": ["neve ventata", "lastron"],
      "persistent_weak_layers": [
        "strati deboli",
        "strato debole",
        "strati fragili",
        "strato fragile",
        "neve vecchia",
        "brina di profondita",
        "calice di neve"
      ],
      "wet_snow": ["neve bagnata", "neve umida", "bagnata"],
      "gliding_snow": ["slittament", "scivolament"],
      "cornices": ["cornic"]
    },
    "es": {
      "new_snow": ["nieve reciente", "nieve nueva", "nieve fresca"],
      "wind_slab": ["nieve ventada", "placa de viento", "placas de viento"],
      "persistent_weak_layers": [
        "capa debil",
        "estrato debil",
        "estratos debiles",
        "nieve vieja",
        "escarcha de profundidad"
      ],
      "wet_snow": ["nieve humeda", "nieve mojada", "humeda"],
      "gliding_snow": ["deslizamiento", "reptacion"],
      "cornices": ["cornisa"]
    },
    "ca": {
      "new_snow": ["neu recent", "neu nova", "neu fresca"],
      "wind_slab": ["placa de vent", "plaques de vent", "neu ventada"],
      "persistent_weak_layers": [
        "capa feble",
        "capes febles",
        "neu vella",
        "gebre de profunditat",
        "cristalls facetats"
      ],
      "wet_snow": ["neu humida", "neu mullada", "fusio"],
      "gliding_snow": ["lliscament", "reptacio"],
      "cornices": ["cornisa", "cornises"]
    },
    "sl": {
      "new_snow": ["nov sneg", "novega snega", "novozapadli sneg", "svezi sneg"],
      "wind_slab": ["napihan sneg", "napihanega snega", "kloz", "vetrna plosca", "vetrne plosce"],
      "persistent_weak_layers": [
        "sibka plast",
        "sibke plasti",
        "stari sneg",
        "starega snega",
        "globinski iv",
        "povrsinski iv"
      ],
      "wet_snow": ["moker sneg", "mokrega snega", "vlazen sneg", "taljenje"],
      "gliding_snow": ["talni plaz", "talnih plazov", "drsenje snega"],
      "cornices": ["opast", "snezni previs", "sneznih previsov"]
    }
  }
};
