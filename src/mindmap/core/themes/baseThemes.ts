/*
 * Holds three complete theme tables: dark, light, and dark for phones. Each takes the same sizes
 * per level and adds its own colours, so changing between them recolours the nodes but leaves
 * their font sizes and padding alone. Picked themes are built over the dark or the light table.
 * The tables and icon sets are shared objects, so changing one in place would show wherever it is
 * used.
 */
import { badges } from './badges';
import type { TreeTheme } from './TreeTheme';

/**
 * A key added here reaches the root of all three tables, and through them the picked themes, which
 * replace only the root's fill, text, stroke and icons.
 */
const root = { offsetTop: 2, fontSize: '22px', lineHeight: 1.41, horizontalPadding: 20 };
const firstLevel = { offsetTop: 0, fontSize: '16px', lineHeight: 1.385, horizontalPadding: 16 };
const otherLevels = { offsetTop: 0, fontSize: '14px', lineHeight: 1.375, horizontalPadding: 12 };

/**
 * One set serves all three tables, since each of them fills the root with green and writes on it
 * in white.
 */
const rootIcons = {
  link: badges.root_node_link,
  note: badges.root_node_note,
  remark: badges.node_remark_white,
};
/**
 * Picked themes with a dark canvas take these too, even when the host is light.
 */
export const darkIcons = {
  link: badges.other_node_link_dark,
  note: badges.other_node_note_dark,
  remark: badges.node_remark_white,
};
/**
 * Picked themes without a dark canvas take these too, even when the host is dark.
 */
export const lightIcons = {
  link: badges.other_node_link_light,
  note: badges.other_node_note_light,
  remark: badges.node_remark_black,
};

/**
 * Nodes below the first level have the canvas's own fill, `#333333`, so their text stands out but
 * their box does not. Picked themes with a dark canvas borrow `NODE_OPERATIONS`, `TOGGLEICON` and
 * `SNAPSHOT` from here under either scheme, so an edit to these three reaches them as well.
 */
export const darkTheme: TreeTheme = {
  CONTAINER: { backgroundColor: '#333333' },
  TEXTAREA: { borderColor: '#179DEB' },
  ROOT: { ...root, backgroundColor: '#20C05C', fontColor: '#FFFFFF', nodeIcon: rootIcons },
  FIRST_LEVEL: { ...firstLevel, backgroundColor: '#424242', fontColor: '#A6A6A6', nodeIcon: darkIcons },
  OTHER_LEVELS: { ...otherLevels, backgroundColor: '#333333', fontColor: '#A6A6A6', nodeIcon: darkIcons },
  PATH: { color: '#20C05C' },
  SELECTED: { borderColor: '#179DEB', borderWidth: '2px' },
  NODE_OPERATIONS: { backgroundColor: '#A6A6A6', borderColor: '#424242', borderWidth: '2px' },
  TOGGLEICON: { backgroundColor: 'rgba(0,0,0,.24)', fontColor: '#FFFFFF' },
  TOOLBAR: {
    container: {
      borderWidth: '1px',
      borderColor: '#4D4D4D',
      backgroundColor: '#4D4D4D',
      fontColor: '#CCCCCC',
    },
    icon: { color: '#444444', activeColor: '#fff' },
  },
  MODAL: {
    fontSize: '14px',
    fontColor: '#A6A6A6',
    backgroundColor: 'rgba(66,66,66,1)',
    borderColor: 'rgba(0,0,0,0.23)',
    darkMode: true,
    BUTTON: { color: '#00B548' },
  },
  SWITCH_BUTTON: { backgroundColor: 'rgba(0, 0, 0, 0.8)', borderColor: 'rgba(247, 247, 247, 1)' },
  SNAPSHOT: { title: { fontColor: '#FFFFFF' } },
};

/**
 * The table for every scheme other than `dark`. `MODAL` has no `darkMode` here, so it reads as
 * undefined, not as false.
 */
export const lightTheme: TreeTheme = {
  CONTAINER: { backgroundColor: '#FFFFFF' },
  TEXTAREA: { borderColor: '#179DEB' },
  ROOT: { ...root, backgroundColor: '#00B548', fontColor: '#FFFFFF', nodeIcon: rootIcons },
  FIRST_LEVEL: { ...firstLevel, backgroundColor: '#F2F2F2', fontColor: '#424242', nodeIcon: lightIcons },
  OTHER_LEVELS: { ...otherLevels, backgroundColor: 'white', fontColor: '#424242', nodeIcon: lightIcons },
  PATH: { color: '#00B548' },
  SELECTED: { borderColor: '#179DEB', borderWidth: '2px' },
  NODE_OPERATIONS: { backgroundColor: '#FFFFFF', borderColor: '#F2F2F2', borderWidth: '2px' },
  TOGGLEICON: { backgroundColor: '#FEF7F4', fontColor: '#424242' },
  TOOLBAR: {
    container: {
      borderWidth: '1px',
      borderColor: '#E9E9E9',
      backgroundColor: '#FFFFFF',
      fontColor: '#7A8083',
    },
    icon: { color: '#979797', activeColor: '#000000' },
  },
  MODAL: {
    fontSize: '14px',
    fontColor: '#424242',
    backgroundColor: 'rgba(255,255,255,1)',
    borderColor: '#D8D8D8',
    BUTTON: { color: '#00B548' },
  },
  SWITCH_BUTTON: { backgroundColor: 'rgba(0, 0, 0, 0.8)', borderColor: 'rgba(247, 247, 247, 1)' },
  SNAPSHOT: { title: { fontColor: '#424242' } },
};

/**
 * A map stored as `dark` opens in this table on a phone, even under a light host. When the host
 * itself turns dark, the same table is shown under the name `dark`. No picked theme is built over
 * it.
 */
export const mobileDarkTheme: TreeTheme = {
  CONTAINER: { backgroundColor: '#1D1F22' },
  TEXTAREA: { borderColor: '#3E628C' },
  ROOT: { ...root, backgroundColor: '#00B548', fontColor: 'rgba(255,255,255,1)', nodeIcon: rootIcons },
  FIRST_LEVEL: {
    ...firstLevel,
    backgroundColor: '#424242',
    fontColor: 'rgba(255,255,255,0.85)',
    nodeIcon: darkIcons,
  },
  OTHER_LEVELS: {
    ...otherLevels,
    backgroundColor: '#1D1F22',
    fontColor: 'rgba(255,255,255,0.85)',
    nodeIcon: darkIcons,
  },
  PATH: { color: '#009A3D' },
  SELECTED: { borderColor: '#3E628C', borderWidth: '2px' },
  NODE_OPERATIONS: { backgroundColor: '#A6A6A6', borderColor: '#424242', borderWidth: '2px' },
  TOGGLEICON: { backgroundColor: 'rgba(0,0,0,.24)', fontColor: '#FFFFFF' },
  TOOLBAR: {
    container: {
      borderWidth: '1px',
      borderColor: '#404040',
      backgroundColor: '#333333',
      fontColor: '#A6A6A6',
    },
    icon: { color: '#979797', activeColor: '#EEE' },
  },
  MODAL: {
    fontSize: '14px',
    fontColor: '#A6A6A6',
    backgroundColor: 'rgba(66,66,66,1)',
    borderColor: 'rgba(0,0,0,0.23)',
    darkMode: true,
    BUTTON: { color: '#00B548' },
  },
  SWITCH_BUTTON: { backgroundColor: '#2D2F33', borderColor: 'rgba(255,255,255,0.6)' },
  SNAPSHOT: { title: { fontColor: 'rgba(255,255,255,1)' } },
};
