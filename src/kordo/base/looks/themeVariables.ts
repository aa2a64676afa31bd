import '../../../common/ui/tokens.css';
import { editorStore } from '../store/editorStore';

/** Text is drawn smaller where the user's default font size is below 16; larger ones leave it as it is. */
function fontScale(): number {
  const size = Number(editorStore.getState().client.defaultFontSize);
  return Number.isInteger(size) && size > 0 && size < 16 ? size / 16 : 1;
}

/** Shows the page in its light or dark colours. */
export function applyThemeVariables(dark = false): void {
  const root = document.documentElement;
  root.style.setProperty('--font-scale', String(fontScale()));
  root.dataset.theme = dark ? 'dark' : 'light';
  document.body.classList.toggle('darkMode', dark);
}
