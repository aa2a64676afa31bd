/** A login page, or whatever else comes with a good status, holds none. */
export const holdsNote = (vqml = ''): boolean => /<vq-note[\s>/]/.test(vqml);
