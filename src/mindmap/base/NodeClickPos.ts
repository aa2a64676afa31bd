/** Where a clicked node stands in the window, for the host's menu. */
export interface NodeClickPos {
  /** The root can't be cut. */
  canCut: boolean;
  x: number;
  y: number;
  width: number;
  height: number;
}
