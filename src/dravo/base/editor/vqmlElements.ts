/**
 * Builds a lookup from the element names of a stored note to the sets of their attributes. The
 * names are written as strings that build on one another and are split once, when the module
 * loads. Exactly one space must part them, as a second one would add an empty name.
 */
const core = 'style title lang xml:lang dir';
const cells = `${core} align char charoff valign`;
/**
 * Comes to 16 names: nine from cells, five of which are those of core, and seven more.
 */
const cell = `${cells} abbr rowspan colspan nowrap bgcolor width height`;
/**
 * Both img and vq-media take these, so a name added here is allowed on both.
 */
const image = 'height width usemap align border hspace vspace longdesc alt';
const focus = 'accesskey tabindex';

const formatting =
  'abbr acronym address b bdo big center cite code dd dfn dt em i kbd s samp small span strike strong sub sup tt u var';
const blocks = 'caption div h1 h2 h3 h4 h5 h6 p';

/**
 * Gives the tags of a list the same attributes: for 'b i' and core it returns an object whose b
 * and i both hold core.
 */
const each = (tags: string, attributes: string) =>
  Object.fromEntries(tags.split(' ').map(tag => [tag, attributes]));

/**
 * A tag written out below the two lists would replace its entry from them, not extend it. The
 * entry for br ends as a set of three: style, title and clear.
 */
const attributesByTag: Record<string, string> = {
  ...each(formatting, core),
  ...each(blocks, `${core} align`),
  'vq-note': `${core} bgcolor text xmlns`,
  'vq-crypt': 'hint cipher length',
  'vq-media': `${core} type hash ${image}`,
  'vq-todo': 'checked',
  a: `${core} ${focus} charset type name href hreflang rel rev shape coords target`,
  area: `${core} ${focus} shape coords href nohref alt target`,
  blockquote: `${core} cite`,
  br: 'style title clear',
  col: `${cells} span width`,
  colgroup: `${cells} span width`,
  del: `${core} cite datetime`,
  dl: `${core} compact`,
  font: `${core} size color face`,
  hr: `${core} align noshade size width`,
  img: `${core} src name ismap ${image}`,
  ins: `${core} cite datetime`,
  li: `${core} type value`,
  map: 'lang xml:lang dir title name',
  ol: `${core} type compact start`,
  pre: `${core} width xml:space`,
  q: `${core} cite`,
  table: `${core} summary width border cellspacing cellpadding align bgcolor`,
  tbody: cells,
  td: cell,
  tfoot: cells,
  th: cell,
  thead: cells,
  tr: `${cells} bgcolor`,
  ul: `${core} type compact`,
};

/** The elements of a stored note, each with the attributes that it may have. */
export const vqmlElements: ReadonlyMap<string, ReadonlySet<string>> = new Map(
  Object.entries(attributesByTag).map(([tag, names]) => [tag, new Set(names.split(' '))]),
);

/** They stand for something and hold nothing. */
export const emptyVqmlElements: readonly string[] = ['vq-media', 'vq-todo'];
