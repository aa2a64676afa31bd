/**
 * Reads the user agent once, when the module loads, and builds the lists of playable types from
 * the flags it finds.
 */
const agent = navigator.userAgent.toLowerCase();

export const isIPhoneAgent = agent.includes('iphone');
/**
 * An iPhone's agent also contains "Mac OS X", so it has to be ruled out here.
 */
export const isMacAgent = agent.includes('mac') && !isIPhoneAgent;
export const isWindowsAgent = agent.includes('windows');
export const isAndroidAgent = agent.includes('android');

/** What the web view itself can play. */
export const playableAudioMimeTypes: readonly string[] = [
  'audio/mp3',
  'audio/mpeg',
  'audio/x-m4a',
  'audio/m4a',
  ...(isWindowsAgent ? ['audio/ogg'] : []),
  ...(isAndroidAgent ? ['audio/mp4'] : []),
];

export const playableVideoMimeTypes: readonly string[] = [
  'video/mp4',
  'video/mpeg',
  'video/quicktime',
  ...(isWindowsAgent ? ['video/ogg', 'video/webm'] : []),
];
