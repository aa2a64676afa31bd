/*
 * Publishes the imported queryLib under the name queryLibLuzenta.
 */
import { publish } from '../page/clipperWindow';
import { queryLib } from '../queryLib/queryLib';

publish('queryLibLuzenta', queryLib);
