const clients = ['mac', 'win', 'ios', 'android', 'web'];
const macSystemFont = '-apple-system, sans-serif';

/** The body carries the client's name as a class. */
const clientOfPage = () => clients.find(client => document.body.classList.contains(client)) ?? 'web';

/** On the Mac the system font has one name on screen and another in a stored note. */
export const platformFontNames = {
  toDisplayFontName(name: string, client = clientOfPage()): string {
    return client === 'mac' && (name === 'sans-serif' || name === '-apple-system') ? macSystemFont : name;
  },
  toStoredFontName(name: string, client = clientOfPage()): string {
    return client === 'mac' && name === macSystemFont ? 'sans-serif' : name;
  },
  isSystemFontName(name: string): boolean {
    return [macSystemFont, 'sans-serif', `'${macSystemFont}'`, "'sans-serif'"].includes(name);
  },
};
