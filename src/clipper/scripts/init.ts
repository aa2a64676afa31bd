/*
 * Publishes both functions, then runs clipperInit; clipperStart waits for its caller.
 */
import { publish } from '../page/clipperWindow';
import { clipperInit, clipperStart } from '../start/start';

publish('clipperInit', clipperInit);
publish('clipperStart', clipperStart);
clipperInit();
