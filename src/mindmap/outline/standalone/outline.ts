/*
 * Publishes the standalone outline as the global `Outline`, styles included.
 */
import '../../../common/ui/tokens.css';
import { StandaloneOutline } from './StandaloneOutline';
import './standalone.css';

(globalThis as { Outline?: unknown }).Outline = StandaloneOutline;
