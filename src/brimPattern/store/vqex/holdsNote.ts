/** A login page, or whatever else comes with a good status, holds none; nor does one that was cut off. */
export const holdsNote = (vqml = ''): boolean => /<vq-note(?:\s[^>]*)?(?:\/>|>.*<\/vq-note\s*>)/s.test(vqml);
