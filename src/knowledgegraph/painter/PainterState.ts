import type { Container } from 'pixi.js';
import type { GraphType, GraphViewSettings } from '../base/graphTypes';
import type { DrawnGraph } from './drawnGraph';
import type { SceneApplication } from './SceneApplication';
import type { EdgeSprite } from './sprites/EdgeSprite';
import type { NodeSprite } from './sprites/NodeSprite';
import type { RecommendEdgeSprite } from './sprites/RecommendEdgeSprite';
import type { GraphTheme } from './theme';

export interface PainterOptions {
  type: GraphType;
  /** The page element that receives the canvas. */
  node: HTMLElement;
  width: number;
  height: number;
  data?: DrawnGraph;
  /** A colour text for each community, always the same one. */
  colorGenerator: (community: number) => string;
  theme: GraphTheme;
  backgroundColor?: number | null;
  /** The canvas can't be drawn on. */
  fail?: (error: unknown) => void;
}

export interface Transform {
  x: number;
  y: number;
  k: number;
}

export type GraphSprite = NodeSprite | EdgeSprite | RecommendEdgeSprite;

/** What the painter's parts read of it. */
export interface PainterState {
  readonly type: GraphType;
  readonly isMobile: boolean;
  readonly element: HTMLElement;
  readonly app: SceneApplication;
  readonly view: HTMLCanvasElement;
  readonly theme: GraphTheme;
  readonly data: DrawnGraph | null;
  readonly config: GraphViewSettings;
  readonly edgeLayer: Container;
  readonly nodeLayer: Container;
  /** The last zoom transform. */
  readonly transform: Transform | null;
  /** Where a place in the layout is on the screen. */
  toScreen(place: { x: number; y: number }): { x: number; y: number };
  /** Decides what shows, and draws it; `isPrompt` when the user waits for that. */
  tick(isPrompt?: boolean): void;
}
