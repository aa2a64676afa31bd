/*
 * Ties baidupan nodes to the shared service card plugin, with the file's path as the card's link.
 */
import { platform } from '../../base/config/platform';
import { serviceCardPlugin } from './serviceCardPlugin';

export const cloudDriveCardPlugin = () =>
  serviceCardPlugin({
    type: 'baidupan',
    containerClass: 'baidupan-container',
    innerClass: 'baidu-inner-container',
    linkOf: ({ path }) => path,
    onlyTaps: () => platform.getIsAndroid(),
  });
