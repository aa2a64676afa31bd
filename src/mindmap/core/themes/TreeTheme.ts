/*
 * Describes the look of a mind map as one table of colours and sizes, with a `NodeStyle` each for
 * the root, the first level and everything deeper. `levelStyle` turns a node's depth into one of
 * those three. Optional entries may be missing from a table, so whoever reads them must cope with
 * undefined.
 */
import { NODE_DEPTH } from '../layoutConstants';

export interface NodeStyle {
  offsetTop: number;
  backgroundColor: string;
  fontColor: string;
  fontSize: string;
  /** The badges' pictures, as SVG text. */
  nodeIcon: { link: string; note: string; remark: string };
  lineHeight: number;
  horizontalPadding: number;
  nodeStrokeColor?: string;
}

export interface TreeTheme {
  CONTAINER: { backgroundColor: string };
  TEXTAREA: { borderColor: string };
  ROOT: NodeStyle;
  FIRST_LEVEL: NodeStyle;
  OTHER_LEVELS: NodeStyle;
  PATH: { color: string };
  SELECTED: { borderColor: string; borderWidth: string };
  NODE_OPERATIONS: { backgroundColor: string; borderColor: string; borderWidth: string };
  TOGGLEICON: { backgroundColor: string; fontColor: string };
  TOOLBAR: {
    container: { borderWidth: string; borderColor: string; backgroundColor: string; fontColor: string };
    icon: { color: string; activeColor: string };
  };
  MODAL: {
    fontSize: string;
    fontColor: string;
    backgroundColor: string;
    borderColor: string;
    darkMode?: boolean;
    BUTTON: { color: string };
  };
  SWITCH_BUTTON: { backgroundColor: string; borderColor: string };
  SNAPSHOT: { title: { fontColor: string } };
  PLACEHOLDER?: { backgroundColor: string };
  /** Each branch of the root has one of these. */
  colors?: readonly string[];
}

/**
 * Just the three node styles, so that a caller can look one up without holding a whole theme.
 */
type LevelStyles = Pick<TreeTheme, 'ROOT' | 'FIRST_LEVEL' | 'OTHER_LEVELS'>;

/**
 * Any depth but the two named ones falls through to `OTHER_LEVELS`, so there is a style however
 * deep a node lies.
 */
export function levelStyle(theme: LevelStyles, depth: number): NodeStyle {
  return depth === NODE_DEPTH.ROOT
    ? theme.ROOT
    : depth === NODE_DEPTH.FIRST_LEVEL
      ? theme.FIRST_LEVEL
      : theme.OTHER_LEVELS;
}
