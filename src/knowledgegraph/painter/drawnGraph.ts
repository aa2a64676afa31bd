import type { GraphData, GraphEdge, GraphNode } from '../base/graphTypes';
import type { EdgeSprite } from './sprites/EdgeSprite';
import type { NodeSprite } from './sprites/NodeSprite';
import type { RecommendEdgeSprite } from './sprites/RecommendEdgeSprite';

/** A node with its place, and its sprite while it is on the screen. */
export interface DrawnNode extends GraphNode {
  id: string;
  x: number;
  y: number;
  gfx?: NodeSprite | null;
}

export interface DrawnEdge extends GraphEdge {
  source: DrawnNode;
  target: DrawnNode;
  rect?: EdgeSprite | RecommendEdgeSprite | null;
}

/** A graph whose nodes have been placed. */
export interface DrawnGraph extends GraphData {
  nodes: DrawnNode[];
  edges: DrawnEdge[];
}
