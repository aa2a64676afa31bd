/**
 * Tells a staging address by "stage" anywhere in it, in lowercase.
 */
export const isStaging = (address: string): boolean => address.includes('stage');
