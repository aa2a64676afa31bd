import { EventEmitter } from '../../common/events/EventEmitter';
import type { DrawnNode } from './drawnGraph';
import type { NodeSprite } from './sprites/NodeSprite';
import type { RecommendEdgeSprite } from './sprites/RecommendEdgeSprite';

export interface NodeEvent {
  guid: string;
  elem: NodeSprite;
}

/** A recommended link's line or button; `source` and `target` in the direction that is meant. */
export interface EdgeEvent {
  elem: RecommendEdgeSprite;
  source: DrawnNode;
  target: DrawnNode;
}

export interface GraphEvents {
  'node.click': NodeEvent;
  'node.mouseover': NodeEvent;
  'node.mouseout': NodeEvent;
  'edge.click': EdgeEvent;
  'edge.mouseover': EdgeEvent;
  'edge.mouseout': EdgeEvent;
  'leftBtn.click': EdgeEvent;
  'rightBtn.click': EdgeEvent;
}

export type GraphEventName = keyof GraphEvents;

/** What happens to sprites, for whoever paints them: one emitter for the whole graph module. */
export const GraphEventBus: {
  on<Name extends GraphEventName>(name: Name, handler: (event: GraphEvents[Name]) => void): void;
  off<Name extends GraphEventName>(name: Name, handler: (event: GraphEvents[Name]) => void): void;
  trigger<Name extends GraphEventName>(name: Name, event: GraphEvents[Name]): void;
} = new EventEmitter();
