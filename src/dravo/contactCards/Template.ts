/*
 * Puts a contact card on the page and keeps the state its commands share: fields, format, stored
 * document and read-only flag. The constructor finds or makes the surface element and registers
 * the commands. After it, `setup` takes the options, attaches listeners and loads the card through
 * the `content` command. That command fills the surface and calls `setupFields`, which makes a
 * field object for each marked element and then applies the read-only state.
 */
import type { SetupConfig } from '../../common/host/mediator/SetupConfig';
import { addressRuns } from '../../common/trust/addresses';
import { closest } from '../base/dom/walkNodes';
import type { Editor } from '../base/editor/Editor';
import { type ContentFormat, format } from '../base/editor/format';
import { pageCommands } from '../base/host/pageCommands';
import { EditorLogger } from '../base/log/editorLog';
import { PluginManager } from '../base/plugins/PluginManager';
import type { Margin } from '../base/store/slices/client';
import { Changes } from './commands/Changes';
import { Content } from './commands/Content';
import { Copy, Cut, Focus, PassThrough, Paste, Resources } from './commands/cardCommands';
import { History } from './commands/History';
import type { TemplatePlugin } from './commands/TemplatePlugin';
import { type FieldInfo, iterateFields } from './FieldInfo';
import { fieldClasses } from './fields/fieldClasses';
import { StillCard } from './StillCard';
import { templateTexts } from './templateTexts';
import './template.css';

interface TemplateOptions {
  localization: Record<string, string>;
  /** The card's own styles give way to the page's. */
  stripStyle?: boolean;
}

/** The media of an element, as the host knows them. */
type ResourcesIn = (root: HTMLElement) => object[];

const commands = [Changes, Content, Copy, Cut, Focus, PassThrough, Paste, Resources];
const sides = ['top', 'bottom', 'left', 'right'] as const;
const log = new EditorLogger('dravo.api.wj');

/**
 * Both 12 and "12" give "12px", and "12px" stays as it is. A missing size gives an empty string,
 * with which `setProperty` removes that padding.
 */
function asLength(size: unknown): string {
  if (typeof size === 'number') return `${size}px`;
  return typeof size === 'string' && size && !size.includes('px') ? `${size}px` : String(size ?? '');
}

/** The host opens a link of the card, and two clicks open it once: followed here, it would take the card off the page. */
function openLink(event: MouseEvent): void {
  const link = closest(event.target as Node, 'a[href], area[href]');
  if (!link) return;
  // Comes before the check of the click count, so that the second click of a double click doesn't
  // navigate either.
  event.preventDefault();
  if (event.detail > 1) return;
  const href = link.getAttribute('href');
  if (href && !addressRuns(href)) pageCommands().notifyAsync('openLink', { href, module: 'template' });
}

/** A contact card: only the values in its fields can be edited, all else stays as it was stored. */
export class Template {
  readonly templateElement?: HTMLElement;
  readonly config: { readOnly: boolean };
  readonly PM = new PluginManager<TemplatePlugin>();
  readonly history = new History(this);
  opt: TemplateOptions = { localization: templateTexts };
  /**
   * The `content` command sets this even when it then refuses the content, so it can differ from
   * the card on show. `Content` compares the two before it writes field values back.
   */
  originalDocument = '';
  format: ContentFormat = format.VQML;
  fields: FieldInfo[] = [];
  contentCssClass = '';
  isSetup = false;

  constructor(
    id: string,
    config: SetupConfig,
    readonly editor: Editor,
    readonly resourcesIn: ResourcesIn,
  ) {
    // Only an explicit `false` locks the card; a missing `rte` or `active` leaves it writable.
    this.config = { readOnly: config.rte?.active === false };
    let surface = document.querySelector<HTMLElement>('vq-template');
    if (!surface) {
      const note = document.getElementById(id);
      if (!note) {
        log.severe(`Fatal: Couldn't find rte element ${id}`);
        // Leaves `templateElement` undefined and no command registered. `setup` then returns early
        // and `isSetup` stays false, so no command counts as supported.
        return;
      }
      surface = document.createElement('vq-template');
      note.after(surface);
    }
    this.templateElement = surface;
    for (const Command of commands) this.PM.add(new Command(this));
    this.PM.add(this.history);
  }

  getElement(): HTMLElement {
    return this.templateElement!;
  }

  setFieldMargins({ note }: Partial<Margin>): void {
    const { style } = this.templateElement ?? {};
    if (!note || !style || style.display === 'none') return;
    for (const side of sides) style.setProperty(`padding-${side}`, asLength(note[side]));
  }

  setup(config: SetupConfig): void {
    const { templateElement: surface } = this;
    if (!surface) return;
    const { template = {} } = config;
    this.opt = {
      localization: template.localization ?? config.localization ?? templateTexts,
      stripStyle: config.stripStyle,
    };
    // Set before the check for a content class: a card without one still answers commands and is
    // removed by `cleanup`, but gets no content here.
    this.isSetup = true;
    this.editor.surface = surface;
    this.editor.plugins.registerPlugin(new StillCard());
    this.editor.life.listen(surface, 'click', openLink);
    if (!template.contentClass) {
      log.warning('Unnecessary setup of Template w/o contentClass');
      return;
    }
    // Each run of other characters becomes one hyphen: "card.main x" gives "card-main-x". The
    // assignment below replaces all classes of the surface, so it has to come before `setReadOnly`
    // toggles `editable`.
    this.contentCssClass = template.contentClass.replace(/\W+/g, '-');
    surface.className = this.contentCssClass;
    const { access } = this.editor.life;
    access.onChange(() => this.setReadOnly(!access.showsFields));
    // A field outlasts a lock that is over in a moment. What is typed meanwhile must not come into the note.
    const refuse = (event: Event) => {
      if (access.canWrite) return;
      event.preventDefault();
      event.stopPropagation();
    };
    this.editor.life.listen(surface, 'beforeinput', refuse, true);
    // Filled `html` wins over `vqml`, and text of nothing but whitespace counts as missing. With
    // neither, no content is loaded.
    const type = (['html', 'vqml'] as const).find(name => template[name]?.trim());
    if (type) this.execCommand('content', { type, content: template[type] });
  }

  setupFields(): void {
    // The old steps point to field infos whose nodes have just been replaced.
    this.history.clear();
    // The index is the position in document order. `copyCurrentValueToDom` looks up the same
    // position in the stored document, so this list must not be filtered or sorted. It is complete
    // before the first `setup` changes any markup.
    this.fields = iterateFields(this.getElement()).map((place, index) => ({
      ...place,
      index,
      template: this,
      container: place.node,
    }));
    for (const info of this.fields) {
      info.object = new fieldClasses[info.type](info);
      info.object.setup();
      // Has to follow `setup`: it records the value in the form the field now shows, and saving
      // compares with that to tell whether somebody changed it.
      info.object.markLoaded();
    }
    // Comes last because `setup` creates previews and other elements that `setReadOnly` has to
    // find.
    this.setReadOnly(this.config.readOnly);
  }

  private setReadOnly(readOnly: boolean): void {
    // `History` and `LinkField` read this flag at the moment of use, so it must change together
    // with the elements below.
    this.config.readOnly = readOnly;
    const surface = this.getElement();
    surface.classList.toggle('editable', !readOnly);
    for (const text of surface.querySelectorAll<HTMLElement>('.vq-editable'))
      text.contentEditable = readOnly ? 'inherit' : 'true';
    for (const preview of surface.querySelectorAll<HTMLElement>('.vq-editable-preview'))
      preview.tabIndex = readOnly ? -1 : 0;
    for (const chooser of surface.querySelectorAll('select')) chooser.disabled = readOnly;
  }

  isSupportedCommand(name: string): boolean {
    return this.isSetup && this.PM.isSupportedCommand(name);
  }

  execCommand(name: string, ...args: unknown[]): boolean {
    return this.PM.execCommand(name, ...args);
  }

  queryCommandEnabled(name: string, ...args: unknown[]): boolean {
    return this.PM.queryCommandEnabled(name, ...args);
  }

  queryCommandValue(name: string, ...args: unknown[]): unknown {
    return this.PM.queryCommandValue(name, ...args);
  }

  cleanup(): void {
    if (this.isSetup) this.templateElement?.remove();
  }
}
