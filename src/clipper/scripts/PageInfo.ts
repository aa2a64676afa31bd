/*
 * Publishes the imported PageInfo under its own name when run.
 */
import { publish } from '../page/clipperWindow';
import { PageInfo } from '../pageInfo/PageInfo';

publish('PageInfo', PageInfo);
