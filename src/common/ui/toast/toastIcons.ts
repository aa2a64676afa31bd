/*
 * Draws a white sign on a coloured disc for three types of toast. The keys are matched against a
 * toast's `type`, and a type that isn't among them gets no icon.
 */
import { defineIcon, type IconSymbol } from '../icons/iconSprite';

const badge = (id: string, colour: string, sign: string) =>
  defineIcon(
    id,
    `<circle cx="12" cy="12" r="10" fill="${colour}" stroke="none"/><g stroke="#fff" stroke-width="2">${sign}</g>`,
  );

/** By the type of the toast. */
export const toastIcons: { readonly [type: string]: IconSymbol } = {
  error: badge('icon-toast-error', '#d9534f', '<path d="M8.5 8.5l7 7M15.5 8.5l-7 7"/>'),
  success: badge('icon-toast-success', '#00a82d', '<path d="M7.5 12.5l3 3 6-6.5"/>'),
  warning: badge('icon-toast-warning', '#e6a700', '<path d="M12 7v6M12 16.5v.1"/>'),
};
