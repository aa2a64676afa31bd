/*
 * Turns the host's setup payload, an object or its JSON text, into the configs and the starting
 * data of the page. normalizeOptions parses or merges the payload, checks that it is an object,
 * and strips its nulls before read sees it. That order matters, since the defaults in read's
 * destructuring apply to undefined and not to null. A failure on the way, also in reading the
 * tree, leaves as one error with a common prefix.
 */
import { withoutNulls } from '../../common/data/withoutNulls';
import { parseJson } from '../../common/text/parseJson';
import type { AIConfig, MindMapConfigs } from '../base/MindMapConfigs';
import { setNodeImageUrl } from '../base/tree/treeImages';
import type { MindMapResource, MindMapRoot, ResourceMap } from '../base/tree/treeRecord';
import { newTreeMarkup, readTreeOfNote } from '../base/tree/treeStorage';
import { log, redact } from './pageLog';

/** What the host sends to set the page up. */
export interface MindMapSetupOptions {
  mode?: string;
  showScale?: boolean;
  scale?: number;
  defaultTreeDirection?: string;
  outlineModeEnabled?: boolean;
  theme?: string;
  rte?: {
    aiConfig?: AIConfig;
    vqml?: string;
    html?: string;
    locale?: string;
    active?: boolean;
    resources?: MindMapResource[] | ResourceMap;
    isMindmapInBrimLeaf?: boolean;
    noteGuid?: string;
    platform?: string;
  };
  note?: { guid?: string };
  env?: { margin?: { note: { top: number } } };
  user?: { isCorvantaChina?: boolean; authToken?: string; serviceHost?: string; [field: string]: unknown };
}

export interface NormalizedOptions {
  configs: MindMapConfigs;
  data: {
    outlineModeEnabled: boolean;
    resourcesMap: ResourceMap;
    mindmapData: MindMapRoot;
    mode: string;
  };
}

/**
 * Only the exact locale 'zh-CN' gets the Chinese titles; read also falls back to that locale when
 * the host names none.
 */
function titleOfNewNote(locale: string, outline: boolean): string {
  if (locale === 'zh-CN') return outline ? '大纲笔记' : '思维导图笔记';
  return outline ? 'Outline note' : 'Mindmap note';
}

/**
 * A list becomes a record keyed by hash, where the last of two equal hashes wins. A record is
 * handed back as the same object, not a copy.
 */
function mapOf(resources: MindMapResource[] | ResourceMap | undefined): ResourceMap {
  if (!Array.isArray(resources)) return resources ?? {};
  return Object.fromEntries(resources.map(resource => [resource.hash, resource]));
}

function read(options: MindMapSetupOptions): NormalizedOptions {
  const { rte = {}, note = {}, env = {}, user = {}, outlineModeEnabled = false } = options;
  const { locale = 'zh-CN' } = rte;
  // Uses || and not ??, so an empty text also falls through to the next source, and a note without
  // markup starts as a new titled tree.
  const markup = rte.vqml || rte.html || newTreeMarkup(titleOfNewNote(locale, outlineModeEnabled));
  const mindmapData = readTreeOfNote(markup);
  const resourcesMap = mapOf(rte.resources);
  // Needs the resources keyed by hash, so mapOf has to run first.
  setNodeImageUrl(mindmapData, resourcesMap);
  return {
    configs: {
      aiConfig: rte.aiConfig ?? { enabled: false, clientEnabled: false, notice: '' },
      auth: user.authToken ?? '',
      hostName: user.serviceHost ?? '',
      isCorvantaChina: user.isCorvantaChina ?? true,
      isMindmapInBrimLeaf: rte.isMindmapInBrimLeaf ?? false,
      locale,
      margin: env.margin ?? { note: { top: 0 } },
      noteGuid: note.guid || rte.noteGuid || '',
      readonly: !(rte.active ?? true),
      theme: options.theme ?? 'light',
      user: options.user,
      showScale: options.showScale ?? false,
      scale: options.scale ?? 1,
      defaultTreeDirection: options.defaultTreeDirection ?? '',
    },
    data: { outlineModeEnabled, resourcesMap, mindmapData, mode: options.mode ?? 'mindmap' },
  };
}

/** Reads the setup payload, with the tree that its note holds. */
export function normalizeOptions({
  options = {},
  rest = {},
}: {
  options?: MindMapSetupOptions | string;
  rest?: object;
}): NormalizedOptions {
  try {
    // Object.assign writes into the caller's own object, and the fields of rest win over those
    // already there.
    const given = typeof options === 'string' ? parseJson(options) : Object.assign(options, rest);
    // JSON text can also hold a number or null. The second test is for null, whose typeof is
    // 'object' too.
    if (typeof given !== 'object' || !given) throw new TypeError('the options are no object');
    log.info('[NORMALIZE OPTIONS START]', redact('setup', given));
    const normalized = read(withoutNulls(given));
    log.info('[NORMALIZED OPTIONS]', redact('configs', normalized.configs));
    return normalized;
  } catch (error) {
    // The message is repeated in the new error, and the first error stays reachable as its cause.
    throw new Error(`[NORMALIZE OPTIONS FAILED]: ${(error as Error).message}`, { cause: error });
  }
}
