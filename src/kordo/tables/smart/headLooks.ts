import type { CSSProperties } from 'react';
import { adaptColorToBackground, shadeOf, textColorCounterpart } from '../../base/looks/colourConversion';
import type { HeadInfo, HeadStyle } from '../../base/tables/headInfos';

const only = (style: HeadStyle, ...names: string[]): CSSProperties =>
  Object.fromEntries(names.map(name => [name, style[name]]));

const textOn = { light: '#606066', dark: '#FFFFFF' };

/** How a head is drawn. Its record comes from notes and collaborators: it formats the head, and does no more. */
export function headLooks(
  { style, cellStyle }: HeadInfo,
  isDark: boolean,
): { cell: CSSProperties; title: CSSProperties } {
  const cell = { ...only(cellStyle, 'textAlign'), backgroundColor: String(cellStyle.background ?? '') };
  const title = only(
    style,
    'color',
    'fontWeight',
    'fontStyle',
    'textDecoration',
    'fontSize',
    'backgroundColor',
    'fontFamily',
  );
  // Hosts may give a size as digits.
  title.fontSize = Number(title.fontSize) || title.fontSize;
  const ground = shadeOf(cell.backgroundColor);
  const behindTitle = shadeOf(title.backgroundColor) ?? ground;
  if (behindTitle) title.color ||= textOn[behindTitle];
  else if (isDark && title.color)
    title.color =
      textColorCounterpart(title.color, 'light') ?? adaptColorToBackground(title.color, '#1F1F1F');
  return { cell: { ...cell, color: ground && textOn[ground] }, title };
}
