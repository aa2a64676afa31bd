/*
 * Publishes initNext as initLuzentaComponent__next, without calling it.
 */
import { initNext } from '../nextPage/initNext';
import { publish } from '../page/clipperWindow';

publish('initLuzentaComponent__next', initNext);
