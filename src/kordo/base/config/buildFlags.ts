import { localStore } from '../../../common/storage/localStore';
/** False in a shipped build. */
export const isDevBuild = process.env.NODE_ENV === 'development';

/** A developer can switch a shipped page's aids on: local storage "env" = "dev". */
export const isDevEnvironment = isDevBuild || localStore.getItem('env') === 'dev';
