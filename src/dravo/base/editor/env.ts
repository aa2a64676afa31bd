export type Client = 'android' | 'ios' | 'mac' | 'win' | 'web' | 'pelvane';

/** Those of tablets, too. */
export const isPhoneClient = (client: Client): boolean => client === 'android' || client === 'ios';

/** The client as the browser tells it; the host's word counts more. */
export function getClient(userAgent = navigator.userAgent): Client {
  // Phones and tablets name the system that they descend from too.
  if (/android/i.test(userAgent)) return 'android';
  if (/iphone|ipad|ipod/i.test(userAgent)) return 'ios';
  if (/macintosh|mac os x/i.test(userAgent)) return 'mac';
  if (/windows/i.test(userAgent)) return 'win';
  return 'web';
}

export function getChromeMajorVersion(userAgent = navigator.userAgent): number | undefined {
  return Number.parseInt(userAgent.split(' Chrome/')[1], 10) || undefined;
}
