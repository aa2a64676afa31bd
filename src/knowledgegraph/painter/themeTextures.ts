import { CanvasSource, Texture } from 'pixi.js';
import type { Palette } from './theme';

type Draw = (context: CanvasRenderingContext2D, palette: Palette) => void;

interface Picture {
  texture: Texture;
  draw: Draw;
}

/** A texture of `width` by `height`, with `density` pixels each way for every one of them. */
function picture(width: number, height: number, density: number, draw: Draw): Picture {
  const resource = document.createElement('canvas');
  resource.width = width * density;
  resource.height = height * density;
  const source = new CanvasSource({ resource, resolution: density, autoGenerateMipmaps: true });
  return { texture: new Texture({ source }), draw };
}

function disc(context: CanvasRenderingContext2D, x: number, y: number, radius: number, colour: string) {
  context.fillStyle = colour;
  context.beginPath();
  context.arc(x, y, radius, 0, Math.PI * 2);
  context.fill();
}

const dot = (colour: 'dot' | 'accent') =>
  picture(20, 20, 6.4, (context, palette) => {
    disc(context, 10, 10, 8.5, palette.dotRim);
    disc(context, 10, 10, 7, palette[colour]);
  });

/** The dot with a halo around it: shown 3.5 times as large, so that the dot itself grows little. */
const selectedDot = () =>
  picture(70, 70, 256 / 70, (context, palette) => {
    context.globalAlpha = 0.14;
    disc(context, 35, 35, 33, palette.accent);
    context.globalAlpha = 0.22;
    disc(context, 35, 35, 22, palette.accent);
    context.globalAlpha = 1;
    disc(context, 35, 35, 12.5, palette.dotRim);
    disc(context, 35, 35, 10.5, palette.accent);
  });

const plain = (colour: 'line' | 'accent' | null) =>
  picture(colour ? 4 : 10, colour ? 4 : 10, 1, (context, palette) => {
    context.fillStyle = colour ? palette[colour] : '#ffffff';
    context.fillRect(0, 0, 10, 10);
  });

/** One dash and the gap after it. */
const dashes = (colour: 'recommendedLine' | 'accent') =>
  picture(16, 16, 4, (context, palette) => {
    context.fillStyle = palette[colour];
    context.beginPath();
    context.roundRect(3, 7.25, 10, 1.5, 0.75);
    context.fill();
  });

/** Points up. */
const arrowHead = (colour: 'line' | 'accent') =>
  picture(16, 16, 4, (context, palette) => {
    context.fillStyle = palette[colour];
    context.beginPath();
    context.moveTo(8, 1);
    context.lineTo(14, 14);
    context.lineTo(8, 11);
    context.lineTo(2, 14);
    context.fill();
  });

/** Stands upright, and is laid along its link with the upper end towards the link's target. */
const createLinkButton = () =>
  picture(24, 75, 4, (context, palette) => {
    context.fillStyle = palette.accent;
    context.beginPath();
    context.roundRect(1, 1, 22, 73, 11);
    context.fill();
    context.strokeStyle = '#ffffff';
    context.lineWidth = 1.8;
    context.lineCap = 'round';
    context.lineJoin = 'round';
    context.beginPath();
    // An arrow at either end, and a plus between them.
    for (const [tip, back] of [
      [10, 1],
      [65, -1],
    ]) {
      context.moveTo(12, tip);
      context.lineTo(12, tip + 13 * back);
      context.moveTo(7.5, tip + 4.5 * back);
      context.lineTo(12, tip);
      context.lineTo(16.5, tip + 4.5 * back);
    }
    context.moveTo(12, 33.5);
    context.lineTo(12, 41.5);
    context.moveTo(8, 37.5);
    context.lineTo(16, 37.5);
    context.stroke();
  });

const pictures = {
  node: dot('dot'),
  nodeHighlight: dot('accent'),
  nodeActive: selectedDot(),
  solidLineGeneralTexture: plain('line'),
  solidLineHighlightTexture: plain('accent'),
  dashedLineGeneralTexture: dashes('recommendedLine'),
  dashedLineHighlightTexture: dashes('accent'),
  arrow: arrowHead('line'),
  arrowHighlight: arrowHead('accent'),
  createBtn: createLinkButton(),
  white10x10: plain(null),
};

export type ThemeTextures = { readonly [Name in keyof typeof pictures]: Texture };

export const themeTextures = Object.fromEntries(
  Object.entries(pictures).map(([name, { texture }]) => [name, texture]),
) as unknown as ThemeTextures;

/** Draws every texture anew in the palette's colours; sprites that show them follow by themselves. */
export function paintTextures(palette: Palette): void {
  for (const { texture, draw } of Object.values(pictures)) {
    const source = texture.source as CanvasSource;
    const context = source.context2D;
    context.setTransform(1, 0, 0, 1, 0, 0);
    context.clearRect(0, 0, source.pixelWidth, source.pixelHeight);
    context.scale(source.resolution, source.resolution);
    draw(context, palette);
    source.update();
  }
}
