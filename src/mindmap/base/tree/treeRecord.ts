/** The link of a node. Every `type` but "note" leads outside the notes. */
export interface RelatedUrl {
  type?: string;
  url?: string;
  title?: string;
  /** Where the badge stands on a phone's screen, for the host's menu. */
  pos?: { x: number; y: number; width: number; height: number };
}

export interface RelatedImage {
  /** The resource of the note that holds the picture. */
  hash?: string;
  /** Addresses are never stored: each client has its own. */
  url?: string;
  baseUrl?: string;
  thumb?: string;
  width?: number;
  height?: number;
  resizeWidth?: number;
  resizeHeight?: number;
}

export interface NodeRemark {
  htmlContent?: string;
}

/** One node of a mind map, as notes store it. */
export interface MindMapNode {
  id: string;
  /** The text without line breaks and formats. */
  name?: string;
  html?: string;
  parent?: string;
  /** What is shown. */
  children?: MindMapNode[] | null;
  /** What is folded away. */
  _children?: MindMapNode[] | null;
  isFolded?: boolean;
  /** The side of a first-level node when the map grows both ways. */
  direction?: string;
  /** Only false hides: the nodes of a side that is folded at the root. */
  display?: boolean;
  relatedUrl?: RelatedUrl;
  relatedImage?: RelatedImage;
  remark?: NodeRemark;
  icons?: string[];

  // Where earlier versions had drawn the node.
  size?: [number, number];
  realW?: number;
  realH?: number;
  translateX?: number | string;
  translateY?: number | string;
  wrappedText?: unknown;
}

/** The root node, with what belongs to the whole map. */
export interface MindMapRoot extends MindMapNode {
  treeDirection?: string;
  /** The two directions that older clients don't know; it wins over `treeDirection`. */
  treeDirectionNewClient?: string;
  pathType?: string;
  treeTheme?: string;
  mode?: string;
  /** The tree is a block of a note. */
  module?: boolean;
  /** "1" until the first edit of a new map has ended. */
  initCreated?: string;
}

export interface MindMapResource {
  hash: string;
  url?: string;
  baseUrl?: string;
  thumb?: string;
  width?: number;
  height?: number;
  guid?: string;
  reference?: string;
}

export type ResourceMap = Record<string, MindMapResource>;
export type BaseUrl = { hash: string; baseUrl?: string };
