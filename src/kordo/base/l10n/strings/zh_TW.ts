/**
 * The key-to-text table that the localizer reaches through its `zh_TW` getter.
 */
export const zh_TW: Record<string, string> = { Title: 'Untitled' };
