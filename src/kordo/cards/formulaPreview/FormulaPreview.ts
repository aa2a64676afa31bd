/*
 * Builds and drives a page with a TeX field and a typeset preview. The host sends commands to
 * `execCommand`, and answers go back through `notify` as JSON. `setup` has to come first, since it
 * creates the field and the preview; until then, inserting and asking for the TeX have no effect.
 * From then on each change of the field is typeset and its validity reported.
 */
import { deliver, jsonChannel } from '../../../common/host/hostSender';
import { insertIntoTextInput } from '../../base/page/textFields';
import { typesetFormula } from '../math/typesetFormula';
import { type PreviewTexts, textsFor } from './previewTexts';

const channels = [
  jsonChannel('corvantaClient', 'postNotification'),
  jsonChannel('noteEditor', 'handlePageEvent'),
];

function make<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attributes: Record<string, string>,
  ...content: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  // Values are set as attributes and strings are appended as text nodes, so no markup in them is
  // parsed.
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
  element.append(...content);
  return element;
}

interface Settings {
  locale?: string;
  darkmode: boolean;
}

/**
 * The host's values come untyped. A locale that isn't a string counts as none, for which
 * `textsFor` picks Chinese.
 */
function settingsOf(given: unknown): Settings {
  const { locale, darkmode } = (given ?? {}) as Record<string, unknown>;
  return { locale: typeof locale === 'string' ? locale : undefined, darkmode: Boolean(darkmode) };
}

/** The page on which a phone's user writes a formula and sees it typeset. The host drives it. */
export class FormulaPreview {
  readonly configs = {};
  private texts: PreviewTexts = textsFor();
  private input: HTMLTextAreaElement | undefined;
  private preview: HTMLElement | undefined;
  /**
   * The text that was typeset last. `input` and `change` can both fire for one edit, and the
   * second is then skipped.
   */
  private rendered = '';

  /** True when a host object took the notification. */
  readonly notify = (name = '', info: object = { version: '1.0' }): boolean => deliver(channels, name, info);

  /**
   * True means that the command is known, even if it found nothing to do; undefined means that it
   * isn't.
   */
  readonly execCommand = (command: string, arg?: unknown): true | undefined => {
    switch (command) {
      case 'setup':
        // The settings may come as JSON text or as an object. Text that isn't valid JSON throws
        // before the page is touched.
        this.setup(settingsOf(typeof arg === 'string' ? JSON.parse(arg) : arg));
        return true;
      case 'darkmode':
        this.showDark(Boolean(arg));
        return true;
      case 'insert':
        this.insert(String(arg ?? ''));
        return true;
      case 'latex':
        if (this.input) this.notify('latex', { result: this.input.value });
        return true;
      case 'refocus':
        // Focusing a field that has the focus already does nothing, so it is taken away first.
        this.input?.blur();
        this.input?.focus();
        return true;
      default:
        return undefined;
    }
  };

  /** Tells the host that the page is there, until one of its objects is. */
  announce(retries = 10): void {
    // With the ten retries of the default, that makes eleven attempts within about a second.
    if (!this.notify('ready') && retries > 0) setTimeout(() => this.announce(retries - 1), 100);
  }

  /**
   * An arrow function, since it is handed to `addEventListener` without its object.
   */
  readonly updateOrientation = (): void => {
    const { offsetWidth, offsetHeight } = document.body;
    // 800 by 360 is about 2.2 and counts as landscape; 700 by 360 is about 1.9 and doesn't.
    document.body.classList.toggle('landscape', offsetWidth / offsetHeight > 2);
  };

  private showDark(isDark: boolean): void {
    document.body.classList.toggle('dark', isDark);
    document.documentElement.dataset.theme = isDark ? 'dark' : 'light';
  }

  private setup({ locale, darkmode }: Settings): void {
    this.texts = textsFor(locale);
    // `setup` can turn the dark look on but leaves it alone otherwise; the `darkmode` command sets
    // it either way.
    if (darkmode === true) this.showDark(true);
    this.updateOrientation();
    const { inputTex, preview, previewPlaceholder } = this.texts;
    this.input = make('textarea', {
      id: 'inputarea',
      placeholder: inputTex,
      'aria-label': inputTex,
      autocapitalize: 'off',
      autocomplete: 'off',
      spellcheck: 'false',
    });
    this.preview = make('div', { id: 'preview', class: 'inner', 'data-placeholder': previewPlaceholder });
    document.body.replaceChildren(
      make('section', { style: 'display: none' }, this.input),
      make('span', { class: 'title' }, preview),
      make('div', { class: 'preview' }, make('span', { class: 'title' }, preview), this.preview),
    );
    // The new field is empty, and text equal to the old field's must be typeset again.
    this.rendered = '';
    // What a browser won't type is told as a change.
    for (const type of ['input', 'change']) this.input.addEventListener(type, () => this.render());
    this.input.focus();
  }

  private insert(tex: string): void {
    if (!this.input) return;
    this.input.focus();
    insertIntoTextInput(this.input, tex);
  }

  private render(): void {
    const tex = this.input!.value;
    if (tex === this.rendered) return;
    this.rendered = tex;
    const isBlank = tex.trim() === '';
    const { html, isValid } = typesetFormula(tex, this.texts.parseError);
    // A blank field counts as no valid formula for the host, but the page shows nothing instead of
    // an error.
    this.notify('parse', { result: isValid && !isBlank });
    if (isBlank) this.preview!.replaceChildren();
    else this.preview!.innerHTML = isValid ? html : `<span class="parseError">${html}</span>`;
  }
}
