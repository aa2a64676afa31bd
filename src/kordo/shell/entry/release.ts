/** What `getVersion` answers and analytics counts by. */
export const release = '76.0.13159';
