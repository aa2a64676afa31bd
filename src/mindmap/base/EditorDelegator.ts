import type { EventHandler } from './events/EventManager';
import type { MindMapConfigs } from './MindMapConfigs';
import type { BaseUrl, MindMapRoot, RelatedImage, RelatedUrl } from './tree/treeRecord';

export type CommandTable = {
  execs: { readonly [name: string]: (name: string, ...values: never[]) => unknown };
  queryValue: { readonly [name: string]: (name: string) => unknown };
};

/** Does to the newest tree what was done to an earlier one: what others have changed since stays. */
export type CarryOver = (newest: MindMapRoot, before: MindMapRoot, after: MindMapRoot) => MindMapRoot;

/**
 * What the page requires of a core, the thing that shows the tree and edits it. Records may come as
 * their JSON text, as the host sends them.
 */
export interface EditorDelegator {
  subscribe(event: string, handler: EventHandler): void;
  readonly commands: CommandTable;
  execCommand(name: string, ...values: unknown[]): unknown;
  queryCommandValue(name: string): unknown;
  /** An empty record while the core has no tree. */
  getData(): MindMapRoot | Record<string, never>;
  /** Shows another tree. With a way to carry them over, the steps made so far can still be undone. */
  update(tree: MindMapRoot, carryOver?: CarryOver): void;
  /** Removes what the core put into the page. */
  cleanup(): void;
  canUndo(): boolean;
  canRedo(): boolean;
  undo(): void;
  redo(): void;
  handleNodeLinkChange(id: string | undefined, link: RelatedUrl | string): void;
  createLinkByMenu(): void;
  unlink(id: string | undefined): void;
  getNodeLink(id: string | undefined): string | null;
  nodeIncludeLink(): boolean | string;
  getRightClickState(): string;
  handleNodeImageChange(id: string | undefined, image: RelatedImage | string): void;
  handleNodeImageDelete(id: string | undefined): void;
  switchTheme(dark: string): void;
  deleteNode(): void;
  snapshotStart(options: { title?: string }): void;
  snapshotFinish(): void;
  handleCopy(): unknown;
  exportImage(): string;
  getRootNodeTitle(): string;

  changeMargin?(margin: { note: { top: number } }): void;
  setResourceBaseUrlList?(list: BaseUrl[] | string): void;
  getContentDataUrl?(): string;
  editNode?(): void;
  addCildNode?(): void;
  addSiblingNode?(): void;
  zoomIn?(): void;
  zoomOut?(): void;
  zoomReset?(): void;
  enterCallback?(): void;
}

/** Draws the tree of `configs.data` into the page, and calls `configs.callback` once it has begun. */
export type EditorCore = new (configs: MindMapConfigs) => EditorDelegator;
