/** Which view a graph is drawn for. */
export const GraphType = {
  /** The full graph in a desktop window. */
  Knowledge: 0,
  /** The links of one note, in a frame of an editor page. */
  Bidi: 1,
  /** The full-graph page. */
  MobileKnowledge: 2,
  /** The two-way link page. */
  MobileBidi: 3,
} as const;
export type GraphType = (typeof GraphType)[keyof typeof GraphType];

export const isMobileType = (type: GraphType) =>
  type === GraphType.MobileKnowledge || type === GraphType.MobileBidi;

/** The views of one note's links have no communities and no empty state of their own. */
export const isTwoWayLinkType = (type: GraphType) => type === GraphType.Bidi || type === GraphType.MobileBidi;

export const GraphSubType = { KnowledgeAtlas: 0, Bidi: 1 } as const;
export type GraphSubType = (typeof GraphSubType)[keyof typeof GraphSubType];

/** Hosts send it as text or as a number: compare with `hasEdgeType`. */
export const EdgeType = {
  /** A two-way link between two notes. */
  SolidLine: '0',
  /** A recommended link that the user may accept. */
  DashLine: '1',
} as const;

export const hasEdgeType = (edge: { edgeType?: string | number }, type: string) =>
  edge.edgeType !== undefined && edge.edgeType !== '' && Number(edge.edgeType) === Number(type);

export interface GraphNode {
  nodeGuid: string;
  nodeTitle?: string | null;
  nodeInternalUrl?: string;
  tags?: { tagTitle?: string | null }[] | null;
  id?: string;
  /** Position in the layout area, once laid out. */
  x?: number;
  y?: number;
  community?: number;
}

export interface GraphEdge {
  sourceNodeGuid: string;
  destinationNodeGuid: string;
  edgeType?: string | number;
  /** The ends: guids at first, the node records themselves after the layout. */
  source?: string | GraphNode;
  target?: string | GraphNode;
  /** The opposite link was there too. */
  hasReverseLink?: boolean;
}

export interface GraphData {
  nodes?: GraphNode[];
  edges?: GraphEdge[];
  graphConfig?: { locale: string; darkmode?: boolean };
  graphType?: string;
  /** The note whose links are shown. */
  currentNodeGuid?: string;
  isSetupKnowledgeGraph?: boolean;
}

/** What only the desktop views set; the two pages leave every member out. */
export interface GraphViewSettings {
  keywords?: string;
  /** Show recommended links. */
  enableRecommend?: boolean;
  /** Show two-way links. */
  enableBiDirectionLink?: boolean;
  enableUnrelatedNote?: boolean;
  /** Show tag labels. */
  isAuthorized?: boolean;
}
