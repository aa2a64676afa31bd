/*
 * Publishes the imported GlobalUtils under its own name when run.
 */
import { publish } from '../page/clipperWindow';
import { GlobalUtils } from '../utils/GlobalUtils';

publish('GlobalUtils', GlobalUtils);
