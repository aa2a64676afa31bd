/*
 * Builds two sorts of artwork. The `pictures` are symbols that share one backdrop of paper sheets
 * and differ in what stands in front; `Picture` draws them in the page's CSS variables. The
 * default thumbnail and series icon are data addresses instead, which can't see the page's
 * variables and so carry a fixed grey. They are URL-encoded because the `#` of that grey would
 * otherwise begin a fragment.
 */
import { defineIcon } from '../../common/ui/icons/iconSprite';
import { SpriteIcon, type SpriteIconProps } from './SpriteIcon';

/**
 * The style sits on a group and its children inherit it; a child's own `fill="none"` still wins,
 * as on the arcs of `offline`.
 */
const paint = (fill: string, stroke: string) => `style="fill:${fill};stroke:${stroke}"`;
const paper = paint('var(--popover-bg-color)', 'var(--in-active-color)');
const accent = paint('var(--popover-bg-color)', 'var(--primary-blue)');

const picture = (name: string, front: string) =>
  defineIcon(
    `picture-gallery-${name}`,
    `<ellipse cx="80" cy="64" rx="70" ry="52" ${paint('var(--hover-bg-color)', 'none')}/>
    <g ${paper}>
      <rect x="38" y="26" width="56" height="72" rx="6" transform="rotate(-9 66 62)"/>
      <rect x="52" y="22" width="58" height="76" rx="6"/>
      <path d="M63 38h22" stroke-width="5"/><path d="M63 52h36M63 62h30M63 72h20" stroke-width="2.5"/>
    </g>
    <g stroke-width="3" ${accent}>${front}</g>`,
    '0 0 160 120',
  );
/**
 * The signs drawn on it share its centre: the plus of `empty` runs from 76 to 92 down and from 100
 * to 116 across, so it crosses at 108, 84.
 */
const disc = '<circle cx="108" cy="84" r="19"/>';

/** Drawn in the page's colours, so each has its dark form. */
export const pictures = {
  noResult: picture(
    'no-result',
    '<circle cx="106" cy="78" r="17"/><path d="M119 91l14 14" stroke-width="5"/>',
  ),
  offline: picture(
    'offline',
    `${disc}<path d="M97 81a16 16 0 0122 0M102 87a9 9 0 0112 0M108 93v.1M99 74l18 21" stroke-width="2.5" fill="none"/>`,
  ),
  retry: picture('retry', `${disc}<path d="M116 88a9 9 0 11-1-10l2 2M117 74v6h-6" fill="none"/>`),
  empty: picture('empty', `${disc}<path d="M108 76v16M100 84h16"/>`),
  team: picture(
    'team',
    '<circle cx="121" cy="76" r="7"/><path d="M108 100a13 13 0 0126 0z"/><circle cx="102" cy="76" r="9"/><path d="M86 104a16 16 0 0132 0z"/>',
  ),
};

/**
 * The size stands before the spread, so a caller's own width or height wins.
 */
export const Picture = (props: SpriteIconProps) => <SpriteIcon width={160} height={120} {...props} />;

/** In a grey that suits light and dark. */
const image = (viewBox: string, drawing: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}" fill="none" stroke="#99999e" stroke-opacity=".35" stroke-linecap="round">${drawing}</svg>`,
  )}`;

/** Stand where a picture from the network would. */
export const defaultThumbnail = image(
  '0 0 160 200',
  '<path d="M24 30h56" stroke-width="10"/><path d="M22 58h116M22 76h104M22 94h116M22 112h64" stroke-width="5"/>',
);
export const defaultSeriesIcon = image(
  '0 0 48 48',
  '<path d="M15 15h6v6h-6zM27 15h6v6h-6zM15 27h6v6h-6zM27 27h6v6h-6z" stroke-width="2.5" stroke-opacity="1"/>',
);
