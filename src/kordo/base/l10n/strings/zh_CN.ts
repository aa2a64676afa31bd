/**
 * The key-to-text table for `zh_CN`, handed to the localizer directly.
 */
export const zh_CN: Record<string, string> = { Title: 'Untitled' };
