/*
 * Shows an explaining panel at the end of the page body, with a headline, three sections or none,
 * and a button that opens the web site. The panel is made by the first command with data and kept
 * in the module; later commands replace its content and show it again. Each of them also clears
 * the flag that limits the notice of visibility to one, which is sent at once if the panel is on
 * screen, or else after scrolling or resizing.
 */
import { deployment } from '../../../common/deployment';
import { debounce } from '../../../common/timing/debounce';
import { pageCommands } from '../../base/host/pageCommands';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { isNothing, isOnScreen, keepFocus, opens, part } from './elements';
import './context.css';

interface Section {
  type?: string;
  title?: string;
  text?: string;
}

interface InfoValue {
  showLogo?: boolean;
  headline?: string;
  infoSections?: Section[];
  buttonLabel?: string;
  hideOnButtonClick?: boolean;
}

const module = 'context-info';
const serviceAddress = `${deployment.webSite}/`;
const sectionTypes = ['note', 'article', 'person'];

/** The panel outlives the editor that filled it. */
let panel: HTMLElement | undefined;
let isToldOf = false;

function tellVisible(): void {
  if (isToldOf || !isOnScreen(panel ?? null, 75)) return;
  isToldOf = true;
  pageCommands().notifyAsync('contextVisible', { module });
}

function createPanel(): HTMLElement {
  const created = part('vq-context-info');
  keepFocus(created);
  document.body.append(created);
  // Scroll events come in bursts, so the layout is measured through a debounce of 250 ms and not
  // for each of them.
  const look = debounce(tellVisible, 250);
  for (const name of ['scroll', 'resize']) window.addEventListener(name, () => look());
  return created;
}

/** Explains to a reader what the cards below notes are. */
export class Info extends SingleCommand {
  constructor() {
    super('Info', 'context-info');
  }

  override queryCommandEnabled(): boolean {
    return true;
  }

  override execCommand(_: string, value?: InfoValue): boolean {
    if (!value || isNothing(value)) return false;
    const { showLogo, headline = 'HEADLINE', infoSections = [], buttonLabel = 'BUTTONLABEL' } = value;
    panel ??= createPanel();
    // A constant keeps the narrowed type inside the click callback, where the module variable
    // would count as possibly undefined.
    const shown = panel;
    isToldOf = false;
    // Brings back a panel that an earlier click on the button has hidden.
    shown.style.display = '';
    // Any other number gives no sections at all: two sections leave the body empty, and so do
    // four. The blank after each one is a text node between the elements.
    const sections = infoSections.length === 3 ? infoSections.flatMap(each => [this.section(each), ' ']) : [];
    const body = part('', ...sections, sections.length > 0 && part('vq-context-info-stretcher'));
    body.id = 'vq-context-info-body';
    const button = part('vq-context-info-button', buttonLabel);
    opens(button, { href: serviceAddress, module, kind: 'info', sharing: true }, () => {
      if (value.hideOnButtonClick) shown.style.display = 'none';
    });
    const logo = showLogo ? [part('vq-context-info-logo')] : [];
    shown.replaceChildren(...logo, part('vq-context-info-headline', headline), body, button);
    tellVisible();
    return true;
  }

  private section({ type = '', title = '', text = '' }: Section): HTMLElement {
    // Faults are only logged; the section is built all the same, with empty texts where they are
    // missing.
    if (!type || !title || !text) this.log.severe('Incomplete section info for context-info!');
    else if (!sectionTypes.includes(type)) this.log.severe(`Invalid type given for context-info: ${type}`);
    return part(
      'vq-context-info-section',
      part(`vq-context-info-section-image ${type}`),
      part('vq-context-info-section-title', title),
      part('vq-context-info-section-text', text),
    );
  }
}
