/** The forms in which content enters and leaves the editor. */
export const format = {
  /** The note as the service stores it. */
  VQML: 'vqml',
  /** The note in the client's own HTML. */
  CLIENT_HTML: 'clienthtml',
  CLIPBOARD: 'clipboard',
} as const;

export type ContentFormat = (typeof format)[keyof typeof format];
