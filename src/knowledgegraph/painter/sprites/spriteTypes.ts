/**
 * Names the kinds of sprite and the looks they take.
 */
export const SpriteType = { node: 'node', edge: 'edge', interactiveEdge: 'interactiveEdge' } as const;

export type NodeStatus = 'general' | 'highlight' | 'active';
export type EdgeStatus = 'general' | 'highlight' | 'active';
