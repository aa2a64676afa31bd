const ink = 'application/vnd.corvanta.ink';
const scans = ['image/tif', 'image/tiff'];
const drawings = ['image/vnd.adobe.photoshop', 'image/x-xcf'];

/** What every browser shows as a picture. Types are in lower case. */
export const isShownEverywhere = (type: string): boolean =>
  type === ink || (type.startsWith('image/') && ![...scans, ...drawings].includes(type));

/** What those browsers show that know scans too. */
export const isShownWithScans = (type: string): boolean => isShownEverywhere(type) || scans.includes(type);

export const isPdfType = (type: string): boolean => ['application/pdf', 'corvanta/x-pdf'].includes(type);
