import type { EditorCore } from '../base/EditorDelegator';

export type CoreModule = EditorCore | { default: EditorCore };
export type CoreLoaders = Partial<Record<string, () => Promise<CoreModule>>>;

/** The ways to show a tree, each fetched when it is first wanted. */
export const cores: CoreLoaders = {
  mindmap: () => import('../core/MindMap'),
  outline: () => import('../outline/Outline'),
};

export const coreOf = (module: CoreModule): EditorCore => ('default' in module ? module.default : module);
