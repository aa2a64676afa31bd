/** Pixels that one indent level takes in note markup and on the clipboard. */
export const markupIndentStep = 30;
/** The same in the editor's view. */
export const viewIndentStep = 30;
/** The highest indent level of a paragraph, and the deepest nesting of lists. */
export const maxIndent = 10;

const image = (svg: string) =>
  `data:image/svg+xml;base64,${btoa(`<svg xmlns="http://www.w3.org/2000/svg" ${svg}</svg>`)}`;

/** Stands in note markup for a formula that no renderer has drawn yet. */
export const formulaPlaceholderImage = image(
  'width="200" height="40"><text x="100" y="26" text-anchor="middle" font-family="serif" font-style="italic" font-size="20" fill="#606066">f(x)</text>',
);

/** Stands on the clipboard for encrypted text. */
export const cryptPlaceholderImage = image(
  'width="64" height="20"><rect width="64" height="20" rx="4" fill="#e6e6e8"/><text x="32" y="16" text-anchor="middle" font-family="monospace" font-size="14" fill="#606066">******</text>',
);

/** Shown for members without a picture. */
export const defaultAvatarImage = image(
  'width="24" height="24"><rect width="24" height="24" rx="12" fill="#c8ccd4"/><circle cx="12" cy="9" r="4" fill="#fff"/><path d="M4 21a8 7 0 0 1 16 0z" fill="#fff"/>',
);

export const defaultHighlightColor = '#FFF199';
