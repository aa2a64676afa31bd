import { CanvasTextMetrics, DOMAdapter, TextStyle } from 'pixi.js';
import { paintTextures, type ThemeTextures, themeTextures } from './themeTextures';

/**
 * Which font "sans-serif" is depends on a canvas's language. The library measures texts on an offscreen canvas
 * and draws them on others, which follow the page: a title came out wider than its picture. So all are of one
 * kind, and of the language that the graph's font is made for.
 */
function measureTextsAsDrawn(): void {
  const adapter = DOMAdapter.get();
  const createCanvas: typeof adapter.createCanvas = (width, height) =>
    Object.assign(adapter.createCanvas(width, height), { lang: 'zh-CN' });
  DOMAdapter.set({ ...adapter, createCanvas });
  Object.assign(CanvasTextMetrics, { __canvas: createCanvas(10, 10) });
}

export type ThemeName = 'LIGHT' | 'DARK';

export interface Palette {
  backgroundColor: string;
  /** Outline of the community hulls. */
  areaLine: string;
  /** Dims what is not selected. */
  shadeLayerTint: number;
  title: string;
  tag: string;
  /** The communities' colours, in the order in which they are given out. */
  areaColorSchemes: string[];
  dot: string;
  dotRim: string;
  accent: string;
  line: string;
  recommendedLine: string;
}

export interface GraphTheme extends Palette {
  textures: ThemeTextures;
}

const palettes: Record<ThemeName, Palette> = {
  LIGHT: {
    backgroundColor: '#fbfbfb',
    areaLine: '#ffffff',
    shadeLayerTint: 0xfbfbfb,
    title: '#333333',
    tag: '#7a7a7f',
    areaColorSchemes: [
      '#6f9ceb',
      '#5cc1a3',
      '#f0a868',
      '#a98be0',
      '#e98a9b',
      '#58b7cf',
      '#c9b458',
      '#8fb96a',
      '#d58cc4',
      '#8a97b8',
    ],
    dot: '#8c9bb8',
    dotRim: '#ffffff',
    accent: '#3377dd',
    line: '#b4bccb',
    recommendedLine: '#fd9444',
  },
  DARK: {
    backgroundColor: '#1f1f1f',
    areaLine: '#1f1f1f',
    shadeLayerTint: 0x121212,
    title: '#dddddd',
    tag: '#909090',
    areaColorSchemes: [
      '#3f66a8',
      '#35836c',
      '#a86f3c',
      '#7158a3',
      '#a3566a',
      '#357f93',
      '#8a7a35',
      '#5d8044',
      '#93598a',
      '#5b6683',
    ],
    dot: '#7686a6',
    dotRim: '#1f1f1f',
    accent: '#5b93f0',
    line: '#6b7486',
    recommendedLine: '#d88b44',
  },
};

measureTextsAsDrawn();

const fontFamily = ['PingFang SC', 'sans-serif'];
export const titleStyle = new TextStyle({ fontSize: 12, fontFamily });
export const tagStyle = new TextStyle({ fontSize: 12, fontFamily });

/**
 * The theme of the whole graph module. Everything drawn refers to this one record, its textures
 * and its text styles, so that selecting another theme recolours a drawing where it stands.
 */
const currentTheme: GraphTheme = { ...palettes.LIGHT, textures: themeTextures };

let selected: ThemeName | undefined;

export function selectTheme(name: ThemeName): GraphTheme {
  if (name === selected) return currentTheme;
  selected = name;
  Object.assign(currentTheme, palettes[name]);
  titleStyle.fill = currentTheme.title;
  tagStyle.fill = currentTheme.tag;
  // A rim in the background's colour: links that run behind a title don't strike it through.
  for (const style of [titleStyle, tagStyle])
    style.stroke = { color: currentTheme.backgroundColor, width: 6, join: 'round' };
  paintTextures(currentTheme);
  return currentTheme;
}
