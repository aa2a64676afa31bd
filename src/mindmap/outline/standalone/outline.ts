import '../../../common/ui/tokens.css';
import { StandaloneOutline } from './StandaloneOutline';

(globalThis as { Outline?: unknown }).Outline = StandaloneOutline;
