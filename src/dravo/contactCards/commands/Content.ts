import { inertDocument, parseInert } from '../../../common/dom/inertDocument';
import type { ResourceDict } from '../../base/editor/EditorContext';
import { format } from '../../base/editor/format';
import { parseSafely } from '../../base/editor/parseSafely';
import { pageCommands } from '../../base/host/pageCommands';
import { addEndTags } from '../../base/normalize/normalizeHtml';
import type { BasePlugin } from '../../base/plugins/BasePlugin';
import type { Template } from '../Template';
import { TemplatePlugin } from './TemplatePlugin';

interface CardRequest {
  type?: string;
  content?: string;
  resources?: Record<string, ResourceDict>;
  scrollToTop?: boolean;
}

interface CardQuery {
  type?: string;
  resetChangesState?: boolean;
}

/** The card keeps its own form and colours. */
const skipped = ['dravo.filters.NormalizeFilter', 'dravo.filters.DarkModeFilter'];
const isNeeded = ({ trogClassId }: BasePlugin) => !skipped.includes(trogClassId);

const asXml = (root: HTMLElement) =>
  [...root.childNodes]
    .map(node => new XMLSerializer().serializeToString(node))
    .join('')
    .replace(/ xmlns="http:\/\/www\.w3\.org\/1999\/xhtml"/g, '');

/** Shows a card, and gives it back with what was written into its fields. */
export class Content extends TemplatePlugin {
  /** The document that the fields belong to. */
  private shown?: string;

  constructor(template: Template) {
    super('Content', template, ['content']);
  }

  override execCommandInternal(_: string, request: CardRequest = {}): boolean {
    const { template } = this;
    const { context, plugins } = template.editor;
    const { type, content = '', resources, scrollToTop } = request;
    if (scrollToTop === true) window.scrollTo(0, 0);
    if (resources && Object.keys(resources).length) context.resources = resources;
    template.originalDocument = content;
    if (!content || (type !== 'vqml' && type !== 'html')) {
      this.log.severe('Template failed to load content', { type });
      return false;
    }
    template.format = type === 'vqml' ? format.VQML : format.CLIENT_HTML;
    context.format = template.format;
    const text = plugins.allPluginsInOrder
      .filter(isNeeded)
      .reduce((markup, plugin) => plugin.prepareContentsHtml?.(markup) ?? markup, content);
    const card = parseSafely(addEndTags(text));
    for (const plugin of plugins.importDomFilters.filter(isNeeded)) plugin.prepareContentsDom?.(card);
    template.getElement().replaceChildren(card);
    template.setupFields();
    this.shown = content;
    pageCommands().notifyAsync('contentLoaded');
    return true;
  }

  override queryCommandValue(_: string, { type, resetChangesState }: CardQuery = {}) {
    const { template } = this;
    const { editor, originalDocument } = template;
    const answer = { success: false, value: '', type: type === format.CLIENT_HTML ? type : format.VQML };
    if (resetChangesState) template.execCommand('changes', false);
    const filter = editor.plugins.get('dravo.filters.VqmlFilter');
    if (!filter) {
      this.log.severe('Template couldnt necessary plugins from Editor!');
      return answer;
    }
    // Other commands of the hidden editor have formats of their own.
    editor.context.format = template.format;
    const card = parseInert(addEndTags(filter.prepareContentsHtml?.(originalDocument) ?? ''));
    // A document that could not be shown has nothing to do with the fields.
    // The last one first: what is written into a field takes the place of those within it, and of no field before.
    if (this.shown === originalDocument)
      for (const { object } of [...template.fields].reverse()) object?.copyCurrentValueToDom(card);
    for (const media of card.querySelectorAll('vq-media')) media.replaceChildren();
    const isBlank = !card.childNodes.length;
    const markup =
      template.format === format.VQML ? card.innerHTML : asXml(inertDocument.importNode(card, true));
    const value = isBlank ? '' : (filter.cleanContentsHtml?.(markup.trim()) ?? '').trim();
    return { ...answer, success: value !== '', value };
  }
}
