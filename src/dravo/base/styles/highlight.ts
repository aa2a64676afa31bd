/** The colours that make a background a highlight, as the browser reports them. */
export const highlight = {
  COLOR: 'rgb(255, 250, 165)',
  DARKMODE_COLOR: 'rgb(105, 96, 0)',
  /** Put on a selection only to find it again. */
  PLACEHOLDER: 'rgb(1, 2, 3)',
  /** Typed with at a caret where highlighting was switched off. */
  COLLAPSED_PLACEHOLDER: 'rgba(0, 0, 0, 0.01)',
  regex: /^rgb\((?:255, 250, 165|105, 96, 0)\)$/,
  collapsedRegex: /^rgba\(0, 0, 0, 0\.01\)$/,
  STYLE: '-vq-highlight',
} as const;
