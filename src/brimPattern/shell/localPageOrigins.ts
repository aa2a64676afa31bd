import { deployment } from '../../common/deployment';
/** How a window message names its sender when that is a page on the device: as a file, or as the app serves it. */
export const localPageOrigins: readonly string[] = ['null', deployment.localPageOrigin];
