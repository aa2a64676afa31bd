/*
 * Publishes a console made from the existing one, writes a few lines to it, then publishes the
 * global and SAFARI flags and the bridge.
 */
import { clipperWindow, publish } from '../page/clipperWindow';
import { createBridge } from '../start/bridge';
import { Console } from '../start/Console';

publish('console', new Console((clipperWindow.console as object) ?? {}));
console.log('console.log works');
console.warn('console.warn works');
console.error('console.error works');
publish('global', 'yes');
console.log('platform is running! start');
publish('SAFARI', true);
publish('Browser', createBridge());
