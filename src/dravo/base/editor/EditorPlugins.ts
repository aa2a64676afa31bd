import { inertDocument } from '../../../common/dom/inertDocument';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { EventType } from '../field/eventTypes';
import type { BasePlugin } from '../plugins/BasePlugin';
import { type DomHandler, domHandlers } from '../plugins/domHandlers';
import type { Editor } from './Editor';
import { type ContentFormat, format } from './format';
import { parseSafely } from './parseSafely';

type Operation = 'handleKeyDown' | 'handleKeyPress' | 'handleKeyUp' | 'handleSelectionChange';

/** Hands the field's keys, events and content to its plugins, in the order of their registration. */
export class EditorPlugins {
  private readonly byId = new Map<string, BasePlugin>();
  readonly handlers = domHandlers;
  readonly listeners: Record<string, BasePlugin[]> = Object.fromEntries(
    domHandlers.map(({ name }) => [name, []]),
  );
  allPluginsInOrder: BasePlugin[] = [];
  importDomFilters: BasePlugin[] = [];
  queryCommandEnabledPlugins: BasePlugin[] = [];

  constructor(private readonly editor: Editor) {}

  get(id: string): BasePlugin | undefined {
    return this.byId.get(id);
  }

  registerPlugin(plugin: BasePlugin): void {
    this.byId.set(plugin.getTrogClassId(), plugin);
    this.allPluginsInOrder.push(plugin);
    for (const { name, handler } of domHandlers) if (plugin[handler]) this.listeners[name].push(plugin);
    if (plugin.prepareContentsDom) this.importDomFilters.push(plugin);
    if (plugin.queryCommandEnabled) this.queryCommandEnabledPlugins.push(plugin);
    plugin.registerFieldObject(this.editor);
    if (plugin.activeOnUneditableFields) plugin.enable(this.editor);
  }

  unregisterPlugin(plugin: BasePlugin): void {
    const others = (list: BasePlugin[]) => list.filter(other => other !== plugin);
    plugin.unregisterFieldObject();
    this.byId.delete(plugin.getTrogClassId());
    for (const name in this.listeners) this.listeners[name] = others(this.listeners[name]);
    this.allPluginsInOrder = others(this.allPluginsInOrder);
    this.importDomFilters = others(this.importDomFilters);
    this.queryCommandEnabledPlugins = others(this.queryCommandEnabledPlugins);
  }

  enablePlugins(): void {
    for (const plugin of this.allPluginsInOrder) plugin.enable(this.editor);
  }

  disablePlugins(): void {
    for (const plugin of this.allPluginsInOrder)
      if (!plugin.activeOnUneditableFields) plugin.disable(this.editor);
  }

  // Events

  /** Asks the enabled plugins one after the other, until one takes the event. */
  private offer(plugins: BasePlugin[], handler: keyof BasePlugin, ...args: unknown[]): boolean {
    return plugins.some(
      plugin =>
        plugin.isEnabled(this.editor) &&
        (plugin[handler] as ((...args: unknown[]) => unknown) | undefined)?.(...args) === true,
    );
  }

  private offerOperation(operation: Operation, event?: Event): boolean {
    return this.offer(this.allPluginsInOrder, operation, event);
  }

  listen(): void {
    for (const entry of domHandlers) this.listenFor(entry);
    const { editor } = this;
    editor.listen(editor.field, 'keydown', (event: KeyboardEvent) => this.handleKeyDown(event));
    editor.listen(editor.field, 'keypress', event => this.offerOperation('handleKeyPress', event));
    editor.listen(editor.field, 'keyup', event => this.offerOperation('handleKeyUp', event));
    editor.on(EventType.SELECTIONCHANGE, () => this.offerOperation('handleSelectionChange'));
  }

  private listenFor({ name, eventname = name, target, handler, capture }: DomHandler): void {
    const { editor } = this;
    const hear = (event: unknown) => {
      // The selection moves by itself while a command runs on one range after the other.
      if (name === 'selectionchange' && editor.multirange.isOwnChange()) return;
      this.offer(this.listeners[name], handler, event);
    };
    if (target === 'editor') editor.on(eventname, hear);
    else {
      const targets = { document, window, field: editor.field };
      editor.listen(targets[target ?? 'field'], eventname, hear, capture);
    }
  }

  private handleKeyDown(event: KeyboardEvent): boolean {
    if (isInputMethodKey(event)) return this.offer(this.allPluginsInOrder, 'handleInputMethodKey', event);
    if (this.offerOperation('handleKeyDown', event)) return true;
    // With Alt a key writes a character of its own.
    if (event.altKey || event.key.length !== 1) return false;
    const isModifierPressed = event.ctrlKey || event.metaKey;
    const key = event.key.toLowerCase();
    const isTaken = this.offer(
      this.allPluginsInOrder,
      'handleKeyboardShortcut',
      event,
      key,
      isModifierPressed,
    );
    if (isTaken) event.preventDefault();
    return isTaken;
  }

  /** Lets the plugins see a key that nobody pressed. True: one of them has done what the key does. */
  emitKeyboardEvent(type: 'keydown' | 'keypress' | 'keyup', character: string): boolean {
    const key = { '\n': 'Enter', '\t': 'Tab' }[character] ?? character;
    const keyCode = { Enter: 13, Tab: 9 }[key] ?? character.toUpperCase().charCodeAt(0);
    const event = new KeyboardEvent(type, { key, keyCode, bubbles: true, cancelable: true });
    if (type === 'keydown') this.handleKeyDown(event);
    else this.offerOperation(type === 'keypress' ? 'handleKeyPress' : 'handleKeyUp', event);
    // As with a real key: a plugin that makes a link at a space leaves the space to be written.
    return event.defaultPrevented;
  }

  // Content

  /** The filters ask the context in which format they work. */
  private inFormat<Result>(given: ContentFormat, run: () => Result): Result {
    const { context } = this.editor;
    const before = context.format;
    context.format = given;
    try {
      return run();
    } finally {
      context.format = before;
    }
  }

  /** Content from outside as it is edited. */
  importContents(markup: string, source = this.editor.context.format): DocumentFragment {
    return this.inFormat(source, () => {
      const text = this.allPluginsInOrder.reduce(
        (content, plugin) => plugin.prepareContentsHtml?.(content) ?? content,
        markup,
      );
      const files = source === format.CLIENT_HTML ? Object.values(this.editor.context.resources) : [];
      const content = parseSafely(
        text,
        source,
        files.map(file => file?.url),
      );
      for (const plugin of this.importDomFilters) plugin.prepareContentsDom?.(content);
      return content;
    });
  }

  /** Each filter undoes its own work in the copy of edited content, the last one first. */
  cleanContents(copy: HTMLElement, target: ContentFormat): void {
    this.inFormat(target, () => {
      for (const plugin of [...this.allPluginsInOrder].reverse()) plugin.cleanContentsDom?.(copy);
    });
  }

  /** What the copy of edited content is outside. */
  exportContents(copy: HTMLElement, target = this.editor.context.format): string {
    const lastFirst = [...this.allPluginsInOrder].reverse();
    return this.inFormat(target, () => {
      this.cleanContents(copy, target);
      return lastFirst.reduce((text, plugin) => plugin.cleanContentsHtml?.(text) ?? text, copy.innerHTML);
    });
  }

  /** Completes a copy of edited content by what the page only draws over it. */
  drawIntoCopy(copy: HTMLElement): void {
    for (const plugin of this.allPluginsInOrder) plugin.drawIntoCopy?.(copy);
  }

  getClipboardContent(copy: HTMLElement): string {
    return this.exportContents(copy, format.CLIPBOARD);
  }

  getCleanContents(target?: ContentFormat, mark?: (copy: HTMLElement) => void): string {
    // A copy in the page would load every picture again.
    const copy = inertDocument.importNode(this.editor.field, true);
    mark?.(copy);
    return this.exportContents(copy, target);
  }
}
