import type { MindMapRoot } from './tree/treeRecord';

export interface AIConfig {
  enabled?: boolean;
  /** The client lets its user write with the AI. */
  clientEnabled?: boolean;
  helpMeWriteEnabled?: boolean;
  notice?: string;
  [field: string]: unknown;
}

/** What a core is made from. */
export interface MindMapConfigs {
  aiConfig: AIConfig;
  auth: string;
  hostName: string;
  isCorvantaChina: boolean;
  /** The tree is a block of a block note. */
  isMindmapInBrimLeaf: boolean;
  locale: string;
  margin: { note: { top: number } };
  noteGuid: string;
  /** As the host said at setup; the note's `access` says what holds now. */
  readonly: boolean;
  theme: string;
  user?: Record<string, unknown>;
  showScale: boolean;
  scale: number;
  defaultTreeDirection: string;

  callback?: () => void;
  data?: MindMapRoot;
  module?: boolean;
  platform?: string;
  showAI?: boolean;
}
