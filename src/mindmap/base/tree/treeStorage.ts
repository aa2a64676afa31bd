import { parseInert } from '../../../common/dom/inertDocument';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { parseJson } from '../../../common/text/parseJson';
import { vqmlDoctype } from '../../../common/text/vqmlDoctype';
import { withoutInvalidXml } from '../../../common/text/withoutInvalidXml';
import { ROOT_ID } from '../pageConstants';
import { checkTree } from './checkTree';
import { removeImageUrl } from './treeImages';
import type { MindMapRoot, ResourceMap } from './treeRecord';

export interface StoredTree {
  /** An empty record when the markup holds no tree. */
  data: MindMapRoot | Record<string, never>;
  /** The picture of the tree, for clients that can't draw one. */
  base64Img?: string;
}

const writeText = (text: string) =>
  text
    .replace(/&/g, '&amp;')
    .replace(/</g, '&lt;')
    .replace(/>/g, '&gt;')
    .replace(/\u00a0/g, '&nbsp;');

const writeAddress = (url: string) =>
  url.replace(/[<>&"\u00a0-\u9999]/g, character => `&#${character.charCodeAt(0)};`);

const writeTree = (tree: MindMapRoot) =>
  writeText(withoutInvalidXml(JSON.stringify(removeImageUrl(JSON.parse(JSON.stringify(tree))))));

function writeNote(tree: MindMapRoot, picture: string, more = ''): string {
  const image = picture && `<img src="${writeAddress(picture)}" style="max-width:100%;" />`;
  const center = `<center style="display:none;">${writeTree(tree)}</center>`;
  return `${vqmlDoctype}<vq-note>${image}${center}${more}\n</vq-note> \n  `;
}

export function generateVqmlWithData(tree: MindMapRoot, picture = ''): string {
  return writeNote(tree, picture);
}

export function generateVqmlWithResource(
  tree: MindMapRoot,
  picture = '',
  resources: ResourceMap = {},
  mode = '',
): string {
  const map = `<resource>${writeText(JSON.stringify(resources))}</resource>`;
  return writeNote(tree, picture, `${map}<mode>${writeText(mode)}</mode>`);
}

/** The form in which a block of another note holds the tree. */
export function generateBlockVqml(tree: MindMapRoot): string {
  return encodeURIComponent(`<vq-note><center>${writeText(JSON.stringify(tree))}</center></vq-note>`);
}

/** Removes white space, and the double quotes that directly follow it. */
export function filterStr(text: string): string {
  return text.replace(/[\r\n]/g, '').replace(/\s"*/g, '');
}

/** Only the block form is written as a URI component; elsewhere a per cent sign is part of the text. */
function decode(markup: string): string {
  if (markup.includes('<')) return markup;
  try {
    return decodeURIComponent(markup);
  } catch {
    return markup;
  }
}

/** Earlier writers left line breaks inside the texts. */
function parseTree(json: string): unknown {
  try {
    return parseJson(json);
  } catch (error) {
    for (const mend of [(text: string) => text.replace(/\p{Cc}+/gu, ' '), filterStr]) {
      try {
        return parseJson(mend(json));
      } catch {}
    }
    throw error;
  }
}

/** A core that has no tree yet answers an empty record, and earlier pages saved that. */
const isBlank = (json: string) => /^\s*(?:\{\s*\})?\s*$/.test(json);

export function retrieveDataFromVqml(markup: string): StoredTree {
  try {
    const note = parseInert(decode(markup));
    const json = note.querySelector('center')?.textContent;
    const base64Img = note.querySelector('img')?.getAttribute('src') ?? undefined;
    return { data: json && !isBlank(json) ? checkTree(parseTree(json)) : {}, base64Img };
  } catch (error) {
    throw new Error(`[RETRIEVE DATA FROM VQML FAILED]: ${error}`);
  }
}

/**
 * The tree that a note is edited as. One that shows nothing starts from an empty root; one that shows
 * something else is an error, since a save would replace it.
 */
export function readTreeOfNote(markup: string): MindMapRoot {
  const { data } = retrieveDataFromVqml(markup);
  if (data.id) return data as MindMapRoot;
  const note = parseInert(decode(markup));
  if (!isBlank(note.textContent ?? '') || note.querySelector(':not(vq-note, center, div, p, span, br)'))
    throw new Error('[RETRIEVE DATA FROM VQML FAILED]: the note holds no tree');
  return { id: ROOT_ID, name: '' };
}

/** What a note without markup starts from. */
export function newTreeMarkup(title: string): string {
  const json = JSON.stringify({ id: '1', name: title, initCreated: '1' });
  const declaration = '<?xml version="1.0" encoding="UTF-8" standalone="no"?>';
  return `${declaration}${vqmlDoctype}<vq-note><center>${escapeMarkup(json)}</center></vq-note>`;
}
