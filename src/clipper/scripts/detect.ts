/*
 * Publishes initDetect as initLuzentaComponent__detect, without calling it.
 */
import { initDetect } from '../detect/initDetect';
import { publish } from '../page/clipperWindow';

publish('initLuzentaComponent__detect', initDetect);
