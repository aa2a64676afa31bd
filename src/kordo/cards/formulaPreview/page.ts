/*
 * Makes the one preview, offers it to the host as the global `VQ`, and announces it once the
 * document is parsed.
 */
import '../../../common/ui/tokens.css';
import { FormulaPreview } from './FormulaPreview';
import './formulaPreview.css';

const preview = new FormulaPreview();
Object.assign(globalThis, { VQ: preview });
window.addEventListener('resize', preview.updateOrientation);
if (document.readyState === 'loading')
  document.addEventListener('DOMContentLoaded', () => preview.announce());
else preview.announce();
