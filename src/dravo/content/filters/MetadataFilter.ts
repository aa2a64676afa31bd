import { BasePlugin } from '../../base/plugins/BasePlugin';
import {
  convertDataAttributesToStyles,
  convertStylesToDataAttributes,
  dateWords,
  metadataExportSelectors,
  metadataImportSelectors,
} from '../../base/styles/metadata';
import { declarationsOf, getStyle, setStyle, writeStyle } from '../../base/styles/styleText';

/** The newer editor's formulas, of which a note often has no picture but a placeholder. */
const formulas = 'img[style*="--vq-latex"]';

/** To the newer editor a task list is a picture, of which it writes the name in its own way. */
const taskLists = 'img[style*="--vq-tasks"]';

/** Stored as base64, with "_" for "+". */
function texOf({ style }: HTMLElement): string {
  try {
    const bytes = atob(style.getPropertyValue('--vq-latex').trim().replaceAll('_', '+'));
    return new TextDecoder().decode(Uint8Array.from(bytes, byte => byte.charCodeAt(0)));
  } catch {
    return '';
  }
}

/** The newer editor goes by the moment that a date says beside its words. */
const dates = '[style*="--vq-timestamp"]';

/** As the newer editor writes them. */
const dateIn = (text: string) =>
  /\d{4}-\d\d-\d\d(?: \d\d:\d\d)?(?!\d)/.exec(text.replaceAll('\u00a0', ' '))?.[0] ?? '';

/** The moment moves as far as the date that was written over. */
function followWords(date: Element): void {
  const before = date.getAttribute(dateWords)!;
  date.removeAttribute(dateWords);
  // Behind a day alone, a time is somebody's own words.
  const now = dateIn(date.textContent!).slice(0, before.length);
  const words = now || date.textContent!.trim();
  if (before.includes(words) || !/\d/.test(words)) return;
  if (now.length < before.length) {
    // In place of "6.3.2026" the newer editor would show the day before the change.
    const styles = declarationsOf(date.getAttribute('style')!);
    const looks = styles.filter(([name]) => !name.startsWith('--vq-'));
    writeStyle(date, looks);
    return;
  }
  const [from, to] = [before, now].map(text => new Date(`${text} 00:00`.slice(0, 16).replace(' ', 'T')));
  const moment = Number(getStyle(date, '--vq-timestamp')) + to.getTime() - from.getTime();
  if (moment) setStyle(date, '--vq-timestamp', moment);
}

/** Keeps what a note says of its elements where no browser drops it. */
export class MetadataFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.MetadataFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    for (const list of content.querySelectorAll(taskLists))
      list.setAttribute('style', list.getAttribute('style')!.replace('--vq-tasks', '-vq-tasks'));
    for (const selector of metadataImportSelectors)
      for (const element of content.querySelectorAll(selector)) convertStylesToDataAttributes(element);
    for (const formula of content.querySelectorAll<HTMLElement>(formulas))
      formula.setAttribute('aria-label', texOf(formula));
    // A pasted page may have marks of that name, too.
    for (const other of content.querySelectorAll(`[${dateWords}]`)) other.removeAttribute(dateWords);
    for (const date of content.querySelectorAll(dates)) {
      const written = dateIn(date.textContent!);
      if (written) date.setAttribute(dateWords, written);
    }
  }

  override cleanContentsDom(copy: HTMLElement): void {
    for (const selector of metadataExportSelectors)
      for (const element of copy.querySelectorAll(selector)) convertDataAttributesToStyles(element);
    for (const formula of copy.querySelectorAll(formulas)) formula.removeAttribute('aria-label');
    for (const date of copy.querySelectorAll(`${dates}[${dateWords}]`)) followWords(date);
  }
}
