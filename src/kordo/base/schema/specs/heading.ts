/*
 * Defines the heading node, one type for levels 1 to 6 that takes its level from the tag name and
 * writes it back there. Stored notes and pasted markup share readHeading; the stored path then
 * unpacks a record of extra properties from a style declaration, which toVQML packs again on
 * saving. Colours and alignment are held as attributes and become declarations through formatting,
 * in stored and shown output alike.
 */
import type { Node } from 'prosemirror-model';
import { encodeRecord } from '../../text/base64';
import { attrsFromMarkup, attrsToDom } from '../../vqml/attrCodec';
import { getStyleProperty } from '../../vqml/styles';
import type { Attrs, KordoNodeSpec } from '../specTypes';
import { aiAttributes, local, markup, wholeNumber } from './attributes';
import { lineContent } from './paragraph';
import { inlineStyle, withDeclarations } from './styleText';

const attrs: KordoNodeSpec['attrs'] = {
  style: markup,
  backgroundColor: local,
  color: local,
  level: wholeNumber(1, 1, 6),
  textAlign: local,
  otherProps: { default: null, type: 'object', yPrivate: true },
  opened: { default: 1, type: 'number', yPrivate: true },
  blockId: { default: null, type: 'number', also: ['string'] },
  ...aiAttributes,
};

const tag = 'h1,h2,h3,h4,h5,h6';

/** What the note keeps of a heading besides its formatting. */
const storedProps = 'other-props';

/**
 * Gives null for a missing or empty text, for broken base64 or JSON, and for a bare value such as
 * 5, so a damaged record costs its extra properties but not the heading.
 */
function decodeProps(text: string | null): Attrs | null {
  if (!text) return null;
  try {
    const props = JSON.parse(atob(text));
    return typeof props === 'object' ? props : null;
  } catch {
    return null;
  }
}

function readHeading(element: HTMLElement): Attrs {
  // A copy gets an identifier of its own.
  const { blockId, ...result } = attrsFromMarkup(element, attrs!, false);
  // Assigned after the attributes, so the inline style wins where both name the same one.
  Object.assign(result, inlineStyle(element, 'backgroundColor', 'color', 'textAlign'));
  // For `h3` the character at index 1 is "3", which gives level 3.
  result.level = Number(element.localName[1]);
  return result;
}

function readStoredHeading(element: HTMLElement): Attrs {
  const result = readHeading(element);
  const props = decodeProps(getStyleProperty(element.getAttribute('style'), storedProps));
  if (!props) return result;
  const { blockId, ...otherProps } = props;
  // A text identifier becomes the node's own. One of another type, say 7, stays among otherProps,
  // and toVQML writes it back unchanged from there.
  if (typeof blockId === 'string') result.blockId = blockId;
  else if (blockId !== undefined) otherProps.blockId = blockId;
  result.otherProps = otherProps;
  return result;
}

const formatting = ({ attrs: { textAlign, backgroundColor, color } }: Node) => ({
  'text-align': textAlign === 'left' ? null : textAlign,
  'background-color': backgroundColor,
  color,
});

const shown: KordoNodeSpec['toDOM'] = node => {
  // Level and alignment are taken out because the tag name and the style already express them.
  const { level, textAlign, ...view } = attrsToDom(node.attrs, node.type.spec.attrs!);
  const style = withDeclarations(view.style, {
    ...formatting(node),
    ...(node.attrs.opened === 0 && { '--vq-opened': 0 }),
  });
  return [`h${node.attrs.level}`, { ...view, style }, 0];
};

export const h: KordoNodeSpec = {
  role: 'line',
  hasBlockId: true,
  content: 'inline*',
  marks: '_',
  group: 'section',
  defining: true,
  draggable: false,
  attrs,
  parseVQML: [{ tag, getAttrs: readStoredHeading }],
  parseClipboard: [{ tag, getAttrs: readHeading }],
  toVQML(node) {
    const { style, otherProps, blockId, level } = node.attrs;
    // The node's own blockId is spread last and so replaces one in otherProps. Spreading null adds
    // nothing, and a heading without properties gets no declaration.
    const props = { ...otherProps, ...(blockId && { blockId }) };
    const declarations: Record<string, string | null> = formatting(node);
    if (Object.keys(props).length) declarations[storedProps] = encodeRecord(props);
    return [`h${level}`, { style: withDeclarations(style, declarations) }, lineContent(node)];
  },
  toClipboard: shown,
  toDOM: shown,
};
