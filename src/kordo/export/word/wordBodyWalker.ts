/*
 * Turns the tree of export nodes into the body markup of a Word document, depth first. The walker
 * gives each node its parent and its spacing, then a writer chosen by type appends markup to
 * `bodyContent`. Children are walked into a buffer of their own, so that their markup can be
 * wrapped, while one array of relationships serves the whole document. Nodes are changed on the
 * way, and children read what was set on their parents, so a parent has to be handled first.
 */
import { imageExtension } from '../../../common/word/pictureRun';
import { relate, type WordExportParts } from '../../../common/word/wordRelationshipsPart';
import { isListKind } from '../../base/lists/lists';
import { paragraphSpacingMetrics } from '../../base/looks/paragraphSpacing';
import { editorStore } from '../../base/store/editorStore';
import type { ExportNode } from './exportNode';
import {
  wordCloudFileParagraph,
  wordCodeParagraph,
  wordLinkCardParagraph,
  wordMapParagraph,
  wordMeetingParagraph,
  wordPictureParagraph,
  wordRuleParagraph,
  wordVideoParagraph,
} from './wordBlocks';
import { type BoxPosition, isLeftOut, wordParagraphProperties } from './wordParagraphProperties';
import {
  wordCapsuleRun,
  wordCryptRun,
  wordDateRun,
  wordHyperlinkRun,
  wordMemberRun,
  wordTextRun,
  wordTodoSymbol,
} from './wordRuns';
import {
  expandRowSpans,
  wordCellStart,
  wordSmartTableHeaderRow,
  wordStatisticsRow,
  wordTableStart,
} from './wordTables';

const spaced = ['p', 'date', 'h', 'hr', 'codeblock', 'mathblock', 'image', 'img', 'bookmark'];
/**
 * One of these at any height above a block keeps the spacing off it. The block itself isn't
 * tested, so a code block still gets its own.
 */
const unspacedInside = ['baidupan', 'codeblock', 'baidumap', 'table', 'smarttable', 'capsuletext'];

/** In lines; what the note's own spacing comes to at least. */
const leastSpacing = 0.2;
/**
 * A line counts as 15 pixels, rounded to tenths: 10 pixels give 0.7, while 0 or undefined gives
 * 0.2.
 */
const linesOf = (pixels: number | undefined) =>
  Math.max(Math.round(((pixels ?? 0) / 15) * 10) / 10, leastSpacing);

/** Gives a block the spacing that the whole note is set to. */
export function prepareExportSpacing(node: ExportNode, parent = node.parent): void {
  if (!spaced.includes(node.type)) return;
  // Climbs by the parent links, which therefore have to be set on the ancestors before this runs.
  for (let around = parent; around; around = around.parent) if (unspacedInside.includes(around.type)) return;
  const { paragraphSpacing, lineHeight } = editorStore.getState().noteInformation;
  const { borderTop, borderBottom } = paragraphSpacingMetrics(paragraphSpacing);
  // The new values stand last and replace older ones of the same name. Without a line height in
  // the note, the key isn't written at all.
  node.attrs = {
    ...node.attrs,
    beforeSpacing: linesOf(borderTop),
    afterSpacing: linesOf(borderBottom),
    ...(lineHeight ? { exportLineHeight: lineHeight } : {}),
  };
}

const linkOf = ({ marks }: ExportNode) => marks?.find(({ type }) => type === 'link')?.attrs?.href;

function framePosition(node: ExportNode): BoxPosition {
  // A lone child gets no position and so a box closed on four sides; three children get top,
  // middle and bottom. Nodes are compared by identity, so `content` has to hold the very objects
  // that are walked.
  const siblings = node.parent?.look?.frameColor ? (node.parent.content ?? []) : [];
  if (siblings.length < 2) return;
  return node === siblings[0] ? 'top' : node === siblings.at(-1) ? 'bottom' : 'middle';
}

function writePicture(node: ExportNode, parts: WordExportParts): string {
  const { state, hash, mime, src } = node.attrs ?? {};
  const embedded = /^data:(image\/[\w.+-]+)[^,]*;base64,/.exec(src ?? '')?.[1];
  if (state === 'loaded' || embedded) {
    // Embedded data has no hash to be named by, so the name comes from the count of relationships
    // so far: with four of them it is `picture5`.
    const name = embedded ? `picture${parts.relsArray.length + 1}` : hash;
    const target = `media/${name}.${imageExtension(embedded ?? mime)}`;
    // Arguments are evaluated from left to right, so the length is read after `relate` has run.
    return wordPictureParagraph(node, relate(parts.relsArray, 'image', target), parts.relsArray.length);
  }
  // A picture that is neither loaded nor embedded becomes a link showing its address, or nothing
  // if it has none.
  if (!src) return '';
  return `<w:p>${wordHyperlinkRun({ text: src }, relate(parts.relsArray, 'hyperlink', src))}</w:p>`;
}

type Card = (node: ExportNode, id: string) => string;

/** Cards become a link each: where it leads to, and how it is written. */
const cards: { readonly [type: string]: readonly [address: string, write: Card] } = {
  bookmark: ['href', wordLinkCardParagraph],
  baidumap: ['baiduLink', wordMapParagraph],
  onlinevideo: ['href', wordVideoParagraph],
  baidupan: ['path', wordCloudFileParagraph],
  wemeet: ['meetingLink', wordMeetingParagraph],
};

const inlineNodes: { readonly [type: string]: (node: ExportNode) => string } = {
  crypt: wordCryptRun,
  date: node => wordDateRun(node),
  todo: wordTodoSymbol,
  capsuletext: wordCapsuleRun,
  membercapsule: wordMemberRun,
};

/** The document has no form for these. */
const leftOut = [
  'mathblock',
  'file',
  'audio',
  'video',
  'sectionbreak',
  'foreigncontent',
  'fallback',
  'selstart',
  'selend',
];

/** Tables that touch would become one, and a cell has to end with a paragraph. */
const closed = (content: string) =>
  content.endsWith('</w:p>') || content.endsWith('<w:p/>') ? content : `${content}<w:p/>`;

/** Writes nodes, and those in them, behind what `parts` holds. */
export function wordBodyWalker(
  nodes: readonly ExportNode[],
  parts: WordExportParts,
  parent?: ExportNode,
): string {
  nodes.forEach((node, index) => {
    if (parent) node.parent = parent;
    prepareExportSpacing(node, parent);
    // The next sibling matters to rules, which get an empty paragraph between two of them, and to
    // tables, which need one behind them when they come last.
    writeNode(node, nodes[index + 1], parts);
  });
  return parts.bodyContent;
}

/** What the nodes inside come to, by itself. */
function inner(node: ExportNode, parts: WordExportParts): string {
  // Sharing the array keeps nested links and pictures in the same list of relationships as the
  // rest of the document.
  const own: WordExportParts = { bodyContent: '', relsArray: parts.relsArray };
  return wordBodyWalker(node.content ?? [], own, node);
}

/**
 * The order of the branches counts: paragraphs and headings are taken before the test for `look`,
 * which would write just their children. A type that has no branch and isn't in `leftOut` throws
 * and so ends the export.
 */
function writeNode(node: ExportNode, next: ExportNode | undefined, parts: WordExportParts): void {
  const { type, parent } = node;
  const put = (content: string) => {
    parts.bodyContent += content;
  };
  // `hasOwn` keeps a type named like a member of `Object.prototype` from finding an entry.
  const card = Object.hasOwn(cards, type) ? cards[type] : undefined;
  if (type === 'text') {
    const href = linkOf(node);
    put(href ? wordHyperlinkRun(node, relate(parts.relsArray, 'hyperlink', href)) : wordTextRun(node));
  } else if (Object.hasOwn(inlineNodes, type)) put(inlineNodes[type](node));
  else if (type === 'p' || type === 'h') {
    if (isLeftOut(node)) return;
    put(`<w:p>${wordParagraphProperties(node, framePosition(node))}${inner(node, parts)}</w:p>`);
  } else if (node.look || type === 'li' || isListKind(type)) {
    // Set before the children are walked, as they read it. For an `ol` directly in a `ul`, the
    // `ul` has level 0, the `ol` 1, and the items of the `ol` 1 too.
    if (type === 'li') node.listLevel = parent?.listLevel ?? 0;
    else if (parent && isListKind(type))
      node.listLevel = isListKind(parent.type) ? (parent.listLevel ?? 0) + 1 : 0;
    put(inner(node, parts));
  } else if (type === 'hr') put(wordRuleParagraph(node) + (next?.type === 'hr' ? '<w:p></w:p>' : ''));
  else if (type === 'codeblock') put(wordCodeParagraph(node));
  else if (type === 'image' || type === 'img') put(writePicture(node, parts));
  else if (card) put(card[1](node, relate(parts.relsArray, 'hyperlink', node.attrs?.[card[0]])));
  else if (type === 'table' || type === 'smarttable') {
    const isSmart = type === 'smarttable';
    // Has to come before the start of the table and its rows are written, as both are made from
    // this node.
    expandRowSpans(node);
    const start = wordTableStart(node);
    const head = isSmart ? wordSmartTableHeaderRow(node) : '';
    const rows = head + inner(node, parts) + (isSmart ? wordStatisticsRow(node) : '');
    // A table without rows is dropped whole, together with its start.
    if (!rows) return;
    // What stands between two tables may write nothing.
    if (parts.bodyContent.endsWith('</w:tbl>')) put('<w:p/>');
    put(`${start}${rows}</w:tbl>`);
    // In a cell, this paragraph already satisfies `closed`, which then adds no second one.
    if (!next) put('<w:p/>');
  } else if (type === 'tr') put(node.content?.length ? `<w:tr>${inner(node, parts)}</w:tr>` : '');
  else if (type === 'td' || type === 'th') put(`${wordCellStart(node)}${closed(inner(node, parts))}</w:tc>`);
  else if (!leftOut.includes(type)) throw new Error(`no rule writes "${type}" into a Word document`);
}
