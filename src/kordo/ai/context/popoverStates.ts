/** What the popover is doing. */
export const AIPopoverStatus = {
  Initial: 'initial',
  Writing: 'writing',
  Complete: 'complete',
  Polishing: 'polishing',
} as const;

/** Whether the popover works on selected text. */
export const AIPopoverMode = { Plain: 'plain', SelectedText: 'selectedText' } as const;
