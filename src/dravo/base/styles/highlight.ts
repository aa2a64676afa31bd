/** The colours that make a background a highlight, as the browser reports them. */
export const highlight = {
  COLOR: 'rgb(255, 250, 165)',
  DARKMODE_COLOR: 'rgb(105, 96, 0)',
  /** Put on a selection only to find it again. */
  PLACEHOLDER: 'rgb(1, 2, 3)',
  /** What notes may still have of text that was typed where highlighting was switched off. */
  COLLAPSED_PLACEHOLDER: 'rgba(0, 0, 0, 0.01)',
  regex: /^rgb\((?:255, 250, 165|105, 96, 0)\)$/,
  /** Also as a dark page turned it round. */
  collapsedRegex: /^rgba\((?:0, 0, 0|255, 255, 255), 0\.01\)$/,
  STYLE: '-vq-highlight',
} as const;
