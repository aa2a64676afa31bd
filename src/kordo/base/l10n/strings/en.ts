/**
 * The key-to-text table that the localizer reaches through its `en` getter.
 */
export const en: Record<string, string> = { Title: 'Untitled' };
