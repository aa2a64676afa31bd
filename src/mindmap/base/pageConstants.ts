/**
 * Fixed values shared across the mind map; `as const` keeps their literal types, so unions can be
 * derived from them and a misspelt value fails type checking.
 */
export const ROOT_ID = '1';

export const PLATFORM = {
  MAC: 'mac',
  WIN: 'windows',
  IOS: 'ios',
  ANDROID: 'android',
  /** The desktop client made for mind maps. */
  ZENTOVA: 'zentova',
  WEB: 'web',
} as const;

export const SETUP_STATE = { FAILED: 0, SUCCEED: 1 } as const;

export const MARK_TYPES = ['bold', 'color', 'italic', 'strikethrough', 'underline', 'opacity'] as const;
export const ALIGN_TYPES = ['left', 'center', 'right'] as const;
export const LIST_TYPES = ['bulleted-list', 'numbered-list'] as const;
