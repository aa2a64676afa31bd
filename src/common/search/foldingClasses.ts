/**
 * The characters that count as a letter of the basic alphabet when a note is searched: those with accents,
 * and other forms of it. Its circled and full-width forms belong to it too.
 */
const variants: { readonly [letter: string]: string } = {
  a: 'ẚàáâầấẫẩãāăằắẵẳȧǡäǟảåǻǎȁȃạậặḁąⱥɐ',
  b: 'ḃḅḇƀƃɓ',
  c: 'ćĉċčçḉƈȼꜿↄ',
  d: 'ḋďḍḑḓḏđƌɖɗꝺ',
  e: 'èéêềếễểẽēḕḗĕėëẻěȅȇẹệȩḝęḙḛɇɛǝ',
  f: 'ḟƒꝼ',
  g: 'ǵĝḡğġǧģǥɠꞡᵹꝿ',
  h: 'ĥḣḧȟḥḩḫẖħⱨⱶɥ',
  i: 'ìíîĩīĭïḯỉǐȉȋịįḭɨı',
  j: 'ĵǰɉ',
  k: 'ḱǩḳķḵƙⱪꝁꝃꝅꞣ',
  l: 'ŀĺľḷḹļḽḻſłƚɫⱡꝉꞁꝇ',
  m: 'ḿṁṃɱɯ',
  n: 'ǹńñṅňṇņṋṉƞɲŉꞑꞥ',
  o: 'òóôồốỗổõṍȭṏōṑṓŏȯȱöȫỏőǒȍȏơờớỡởợọộǫǭøǿɔꝋꝍɵ',
  p: 'ṕṗƥᵽꝑꝓꝕ',
  q: 'ɋꝗꝙ',
  r: 'ŕṙřȑȓṛṝŗṟɍɽꝛꞧꞃ',
  s: 'ßśṥŝṡšṧṣṩșşȿꞩꞅẛ',
  t: 'ṫẗťṭțţṱṯŧƭʈⱦꞇ',
  u: 'ùúûũṹūṻŭüǜǘǖǚủůűǔȕȗưừứữửựụṳųṷṵʉ',
  v: 'ṽṿʋꝟʌ',
  w: 'ẁẃŵẇẅẘẉⱳ',
  x: 'ẋẍ',
  y: 'ỳýŷỹȳẏÿỷẙỵƴɏỿ',
  z: 'źẑżžẓẕƶȥɀⱬꝣ',
};

function buildClasses(): Map<string, string> {
  const classes = new Map<string, string>();
  Object.entries(variants).forEach(([letter, others], index) => {
    const members = letter + String.fromCharCode(0x24d0 + index, 0xff41 + index) + others;
    for (const char of members) classes.set(char, `[${members}]`);
  });
  return classes;
}

let classes: Map<string, string> | undefined;

/** The pattern for a character whatever its accents; nothing for one that stands for itself. */
export function foldingClass(char: string): string | undefined {
  classes ??= buildClasses();
  // Of "İ" the small letter is two characters.
  return classes.get(char.toLowerCase()[0]);
}
