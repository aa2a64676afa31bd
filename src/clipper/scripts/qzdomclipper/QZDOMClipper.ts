/*
 * Publishes the imported extension and readability under their own names.
 */
import { publish } from '../../page/clipperWindow';
import { extension, readability } from '../../site/QZDOMClipper';

publish('extension', extension);
publish('readability', readability);
