/** How a link is shown. A note keeps it in the link's `rev`. */
export const DISPLAY_TYPE = {
  NONE: 'vq_rl_none',
  MINIMAL: 'vq_rl_minimal',
  TEXT: 'vq_rl_text',
  SMALL: 'vq_rl_small',
} as const;
