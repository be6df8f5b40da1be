import { fold } from '../text';
import { LISTED_MEASURES, UNIT_CATALOG, unitPhrase } from './unit-catalog';

/** What lists of shops and suppliers write for a unit, in addition to its code and its name in singular and plural. */
const SHORT_FORMS: Readonly<Record<string, readonly string[]>> = {
  unit: ['u', 'un', 'uni', 'und', 'unds', 'unid', 'unids', 'niu', 'c/u'],
  pack: ['packs', 'paq', 'pqt', 'pqte'],
  box: ['cj', 'cja', 'cjs', 'bx'],
  dozen: ['doc', 'dna', 'dz', 'dzn'],
  sixpack: ['six pack', 'six packs', 'sixpacks'],
  bag: ['bls', 'bol'],
  roll: ['rll', 'rllo'],
  bottle: ['bot'],
  kg: ['kilo', 'kilos', 'kgs', 'kgr', 'kgrs', 'kgm', 'kls', 'klg', 'klgs'],
  g: ['gr', 'grs', 'gms', 'grm'],
  lb: ['lbs'],
  l: ['lt', 'lts', 'ltr', 'ltrs'],
  ml: ['mls', 'mlt'],
  gal: ['gl', 'gls', 'gln', 'gll'],
  m: ['mt', 'mts', 'mtr'],
  cm: ['cms'],
  m2: ['m²', 'mt2', 'mts2', 'metro cuadrado', 'metros cuadrados'],
  m3: ['m³', 'mt3', 'mts3', 'metro cubico', 'metros cubicos'],
};

const codeBySpelling = new Map(
  [...UNIT_CATALOG, ...LISTED_MEASURES].flatMap(({ code, name }) =>
    [code, name, unitPhrase(code, 2), ...(SHORT_FORMS[code] ?? [])].map((spelling) => [fold(spelling), code] as const),
  ),
);

/**
 * The unit that a text names, with or without the points of an abbreviation. The text is in lower case and without
 * accents.
 */
export const unitNamed = (text: string) => codeBySpelling.get(text.replaceAll('.', '').trim());
