/*
 * Turns short colour lists into full themes. `build` lays a list over the dark or the light table,
 * so whatever the list doesn't name, such as toolbar, modal and sizes, comes from the host's
 * scheme. Things drawn on the canvas follow the canvas instead: `ztv_theme1` under a dark host
 * keeps its white canvas with light badges, but gets the dark `MODAL`.
 */
import { badges } from './badges';
import { darkIcons, darkTheme, lightIcons, lightTheme } from './baseThemes';
import type { TreeTheme } from './TreeTheme';

interface ThemeColours {
  canvas: string;
  /** Fill and text of each level. */
  root: readonly [string, string];
  firstLevel: readonly [string, string];
  otherLevels: readonly [string, string];
  /**
   * Outlines the root only; the other levels get no stroke from it.
   */
  stroke?: string;
  /** Without one, the links keep the base's colour. */
  path?: string;
  placeholder?: string;
  /**
   * Ends up as `colors` of the built theme.
   */
  branches?: readonly string[];
  /**
   * For a root with a pale fill, on which the white badges of the base tables would hardly show.
   */
  lightRoot?: boolean;
  /**
   * Must agree with `canvas`, since nothing derives it from that colour: it chooses badges,
   * snapshot title and fold marks.
   */
  darkCanvas?: boolean;
}

const plain = ['white', '#424242'] as const;

/** The themes that a user picks for one map. */
const colours: { readonly [name: string]: ThemeColours } = {
  ztv_theme1: {
    canvas: '#FFFFFF',
    root: ['#2B83FF', '#FFFFFF'],
    firstLevel: ['#F2F7FB', '#424242'],
    otherLevels: plain,
    path: '#2B83FF',
  },
  ztv_theme2: {
    canvas: '#FFFFFF',
    root: ['#FF5E29', '#FFFFFF'],
    firstLevel: ['#FEF7F4', '#424242'],
    otherLevels: plain,
    path: '#FF5E29',
  },
  ztv_theme3: {
    canvas: '#FFFFFF',
    root: ['#000000', '#FFFFFF'],
    firstLevel: plain,
    otherLevels: plain,
    path: '#000000',
  },
  ztv_theme4: {
    canvas: '#F2F6F6',
    root: ['#FFFFFF', '#000000'],
    firstLevel: plain,
    otherLevels: plain,
    path: '#BCD9D9',
    lightRoot: true,
  },
  ztv_theme5: {
    canvas: '#FFFFFF',
    root: ['#FFFFFF', '#000000'],
    stroke: '#8ED777',
    firstLevel: ['#FFFFFF', '#424242'],
    otherLevels: plain,
    path: '#2B83FF',
    placeholder: '#8ED777',
    branches: ['#AEEBBE', '#D4E43F', '#77D4A0', '#C7EB7E'],
    lightRoot: true,
  },
  ztv_theme6: {
    canvas: '#FFFFFF',
    root: ['#C7EEE8', '#000000'],
    stroke: '#E0A55C',
    firstLevel: ['#F2F7FB', '#424242'],
    otherLevels: plain,
    path: '#2B83FF',
    branches: ['#F5E8E6', '#D5E5F6', '#F0F0F5', '#EDF5C9'],
    lightRoot: true,
  },
  ztv_theme7: {
    canvas: '#FFFFFF',
    root: ['#FFFFFF', '#000000'],
    stroke: '#E0A55C',
    firstLevel: ['#FFFFFF', '#424242'],
    otherLevels: plain,
    path: '#2B83FF',
    placeholder: '#E0A55C',
    branches: ['#9F3E30', '#7E82BA', '#66533B', '#B5B5BF'],
    lightRoot: true,
  },
  ztv_theme8: {
    canvas: '#FFFFFF',
    root: ['#24B39D', '#FFFFFF'],
    stroke: '#8ED777',
    firstLevel: ['#24B39D', '#FFFFFF'],
    otherLevels: plain,
    path: '#2B83FF',
    branches: ['#99DB59', '#89C17C', '#87E1D1', '#2F7E74'],
  },
  ztv_theme9: {
    canvas: '#322E4E',
    root: ['#C7FFCB', '#37373B'],
    firstLevel: ['#322E4E', '#FFFFFF'],
    otherLevels: ['#322E4E', '#FFFFFF'],
    branches: ['#ECE4FF', '#C7FFCB'],
    lightRoot: true,
    darkCanvas: true,
  },
  ztv_theme10: {
    canvas: '#37373B',
    root: ['#FFFFFF', '#37373B'],
    firstLevel: ['#37373B', '#FFFFFF'],
    otherLevels: ['#37373B', '#FFFFFF'],
    path: '#FFFFFF',
    lightRoot: true,
    darkCanvas: true,
  },
  ztv_theme11: {
    canvas: '#27262D',
    root: ['#27262D', '#FFFFFF'],
    stroke: '#F7DE8E',
    firstLevel: ['#27262D', '#FFFFFF'],
    otherLevels: ['#37373B', '#FFFFFF'],
    placeholder: '#F7DE8E',
    branches: ['#B3DC8F', '#8B8EE4', '#79BEBE', '#F3B477'],
    darkCanvas: true,
  },
};

/**
 * Unlike the base tables' root icons, the remark is the black one here, and link and note have
 * coloured lines.
 */
const lightRootIcons = {
  link: badges.other_node_link_dark,
  note: badges.other_node_note_dark,
  remark: badges.node_remark_black,
};

/**
 * Later spreads win, so the base comes first. An optional colour that is missing spreads
 * undefined, which adds no key and leaves the base's entry standing: `ztv_theme9` has no `path`,
 * so its links are `#20C05C` over the dark table and `#00B548` over the light one.
 */
function build(base: TreeTheme, theme: ThemeColours): TreeTheme {
  // Takes the pair in the order fill, then text.
  const fill = ([backgroundColor, fontColor]: readonly [string, string]) => ({ backgroundColor, fontColor });
  // What stands on the canvas must show on it, whatever the host's scheme.
  const nodeIcon = theme.darkCanvas ? darkIcons : lightIcons;
  // The snapshot's title is chosen by the canvas and not by `base`, or a dark canvas under a light
  // host would get a dark title.
  const { SNAPSHOT } = theme.darkCanvas ? darkTheme : lightTheme;
  return {
    ...base,
    SNAPSHOT,
    CONTAINER: { backgroundColor: theme.canvas },
    ROOT: {
      ...base.ROOT,
      ...fill(theme.root),
      ...(theme.stroke && { nodeStrokeColor: theme.stroke }),
      ...(theme.lightRoot && { nodeIcon: lightRootIcons }),
    },
    FIRST_LEVEL: { ...base.FIRST_LEVEL, ...fill(theme.firstLevel), nodeIcon },
    OTHER_LEVELS: { ...base.OTHER_LEVELS, ...fill(theme.otherLevels), nodeIcon },
    ...(theme.path && { PATH: { color: theme.path } }),
    ...(theme.placeholder && { PLACEHOLDER: { backgroundColor: theme.placeholder } }),
    ...(theme.branches && { colors: theme.branches }),
    // On a dark canvas the fold marks are the dark table's, whatever the host's scheme.
    ...(theme.darkCanvas && {
      NODE_OPERATIONS: darkTheme.NODE_OPERATIONS,
      TOGGLEICON: darkTheme.TOGGLEICON,
    }),
  };
}

/** The picked themes over the table of the host's colour scheme. */
export function buildPickedThemes(scheme: string | undefined): Record<string, TreeTheme> {
  // An undefined scheme counts as light.
  const base = scheme === 'dark' ? darkTheme : lightTheme;
  // Each call builds all themes anew, so two results are equal in content but are not the same
  // objects.
  return Object.fromEntries(Object.entries(colours).map(([name, theme]) => [name, build(base, theme)]));
}
