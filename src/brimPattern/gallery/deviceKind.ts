/**
 * Sorts the device by its user agent; a Mac with more than one touch point counts as an iPad, and
 * no tablet is a phone.
 */
const { userAgent, platform = '', maxTouchPoints } = navigator;

const isTouchMac = platform.includes('Mac') && maxTouchPoints > 1;

export const isAndroid = userAgent.includes('Android');
export const isTablet =
  /iPad|Silk|HUAWEISHT|HUAWEIJDN2/.test(userAgent) ||
  (isAndroid && !userAgent.includes('Mobile')) ||
  isTouchMac;
export const isIOS = /iPhone|iPod|iPad/.test(userAgent) || isTouchMac;
export const isPhone = /iPhone|iPod|Android|IEMobile/.test(userAgent) && !isTablet;
