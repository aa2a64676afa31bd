import { type ContentMatch, type NodeType, Schema } from 'prosemirror-model';
import { getLogger } from '../../../common/log/loggers';
import { platform } from '../config/platform';
import { onNodeCreation, parseContentExpression, setWrappingSearch } from '../editor/frameworkInternals';
import { newBlockId } from '../views/blockId';
import './commentMarkGuard';
import { callout } from './specs/callout';
import { baidumap, baidupan, bookmark, mathblock, onlinevideo, wemeet } from './specs/cards';
import { codeblock } from './specs/codeBlock';
import { fallback, foreigncontent } from './specs/foreign';
import { h } from './specs/heading';
import { capsuletext, crypt, date, membercapsule, selend, selstart } from './specs/inlineAtoms';
import { li, ol, todo, todolist, ul } from './specs/lists';
import { markSpecs } from './specs/marks';
import { p } from './specs/paragraph';
import { blockquote } from './specs/quote';
import { audio, file, image, img, video } from './specs/resources';
import { doc, text } from './specs/root';
import { hr, sectionbreak } from './specs/rules';
import { smarttable, table, td, th, tr } from './specs/tables';
import type { KordoMarkSpec, KordoNodeSpec, KordoNodeType } from './specTypes';

/**
 * Every node type. The order is part of the note format: among rules of the same priority the one of the
 * earlier type reads an element, and `p`, the first block, fills places that need one.
 */
const nodeSpecs: Record<string, KordoNodeSpec> = {
  doc,
  text,
  p,
  crypt,
  codeblock,
  mathblock,
  blockquote,
  callout,
  h,
  hr,
  ol,
  ul,
  todolist,
  li,
  sectionbreak,
  img,
  image,
  file,
  audio,
  video,
  onlinevideo,
  selstart,
  selend,
  smarttable,
  tr,
  td,
  th,
  table,
  todo,
  foreigncontent,
  bookmark,
  baidupan,
  date,
  baidumap,
  capsuletext,
  membercapsule,
  fallback,
  wemeet,
};

const log = getLogger('schema');

/** The spec with what blocks have in common. */
function completed(spec: KordoNodeSpec): KordoNodeSpec {
  const attrs = { ...spec.attrs };
  if (spec.group !== 'inline' && !spec.takesNoComment) {
    attrs.comment = { default: null, vqml: false, yPrivate: true };
  }
  if (spec.hasBlockId) attrs.blockId ??= { default: null, vqml: false, dataAttr: false };
  const draggable = spec.draggable && !platform.getIsMobile();
  return { ...spec, attrs, draggable, parseDOM: spec.parseVQML } as KordoNodeSpec;
}

/** Messages for what a spec lacks to take part in all forms of the document. */
function missing(kind: string, name: string, spec: KordoNodeSpec | KordoMarkSpec): string[] {
  if (spec.skipValidation) return [];
  const { parseClipboard, parseVQML } = spec;
  const found: string[] = [];
  if (parseClipboard && !parseVQML)
    found.push(`If parseClipboard present, parseVQML required for ${kind} ${name}`);
  if (parseVQML && !parseClipboard)
    found.push(`If parseVQML present, parseClipboard required for ${kind} ${name}`);
  for (const form of ['toDOM', 'toVQML', 'toClipboard'] as const) {
    if (!spec[form]) found.push(`${form} required for ${kind} ${name}`);
  }
  return found;
}

export function validateSpecs(
  nodes: Record<string, KordoNodeSpec>,
  marks: Record<string, KordoMarkSpec>,
): void {
  const found = [
    ...Object.entries(nodes).flatMap(([name, spec]) => missing('node', name, spec)),
    ...Object.entries(marks).flatMap(([name, spec]) => missing('mark', name, spec)),
  ];
  if (!found.length) return;
  log.error('Schema validation failed');
  log.error(found.join('\n'));
  throw new Error('Schema validation failed');
}

/** A node made without an identifier gets a fresh one. The caller's attributes stay as they are. */
function giveBlockIds(type: NodeType): void {
  onNodeCreation(type, attrs => (attrs?.blockId ? attrs : { ...attrs, blockId: newBlockId() }));
}

interface Candidate {
  match: ContentMatch;
  type?: NodeType;
  via?: Candidate;
}

/** The framework's search for the shortest wrapping, by what truly belongs inside each wrapper. */
function strictWrapping(start: ContentMatch, target: NodeType): NodeType[] | null {
  const seen = new Set<string>();
  const queue: Candidate[] = [{ match: start }];
  for (const candidate of queue) {
    const { match } = candidate;
    if (match.matchType(target)) {
      const wrappers: NodeType[] = [];
      for (let at: Candidate | undefined = candidate; at?.type; at = at.via) wrappers.unshift(at.type);
      return wrappers;
    }
    for (let i = 0; i < match.edgeCount; i++) {
      const { type, next } = match.edge(i);
      if (type.isLeaf || type.hasRequiredAttrs() || seen.has(type.name)) continue;
      if (candidate.type && !next.validEnd) continue;
      queue.push({ match: (type as KordoNodeType).strictContentMatch, type, via: candidate });
      seen.add(type.name);
    }
  }
  return null;
}

/** Every state of the match searches strictly, as one goes from state to state. */
function searchStrictly(match: ContentMatch, done = new Set<ContentMatch>()): void {
  if (done.has(match)) return;
  done.add(match);
  setWrappingSearch(match, target => strictWrapping(match, target));
  for (let i = 0; i < match.edgeCount; i++) searchStrictly(match.edge(i).next, done);
}

function addStrictMatches(schema: Schema): void {
  const matches = new Map<string, ContentMatch>();
  for (const name in schema.nodes) {
    const type = schema.nodes[name] as KordoNodeType;
    const expression: string = type.spec.strictContent ?? type.spec.content ?? '';
    let match = matches.get(expression);
    if (!match) {
      match = parseContentExpression(expression, schema.nodes);
      // The match of no content is the framework's own.
      if (expression) searchStrictly(match);
      matches.set(expression, match);
    }
    type.strictContentMatch = match;
  }
}

/** The schema of notes. */
export function createSchema(): Schema {
  validateSpecs(nodeSpecs, markSpecs);
  const nodes = Object.entries(nodeSpecs).map(([name, spec]) => [name, completed(spec)]);
  const marks = Object.entries(markSpecs).map(([mark, spec]) => [
    mark,
    // The framework names no mark for a rule that ends another one.
    { ...spec, parseDOM: spec.parseVQML?.map(rule => ('tag' in rule ? { ...rule, mark } : rule)) },
  ]);
  const schema = new Schema({ nodes: Object.fromEntries(nodes), marks: Object.fromEntries(marks) });
  for (const type of Object.values(schema.nodes)) if (type.spec.hasBlockId) giveBlockIds(type);
  addStrictMatches(schema);
  return schema;
}
