import type { KordoOperations } from '../../src/kordo/shell/entry/KordoOperations';
import type { HostContext } from './program';

/** The two editors are set up in their own ways; after that the app drives both by the same names. */
export type EditorOperations = Pick<KordoOperations, 'cleanup' | 'execCommand' | 'queryCommandValue'>;
export type EditorHost = HostContext<EditorOperations>;
