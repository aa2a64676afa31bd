/*
 * Publishes queryLibLuzenta under a second name, so the script that publishes it must run first.
 */
import { clipperWindow, publish } from '../page/clipperWindow';

if (typeof window === 'undefined') throw new Error('No Window!');
if (!clipperWindow.queryLibLuzenta) throw new Error('queryLibLuzenta is missing');
publish('queryLibForLuzentaComponent', clipperWindow.queryLibLuzenta);
