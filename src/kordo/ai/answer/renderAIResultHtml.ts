import { inertDocument } from '../../../common/dom/inertDocument';
import { defaultCodeBlockMeta } from '../../base/blocks/codeBlockMeta';
import { codeLanguageTable } from '../../base/schema/codeLanguageTable';
import type { AIResultBlock, AIResultInline } from './answerTypes';

const withoutIds = ['tr', 'th', 'td'];
const checkBox = /^\s*\[\s*(x?)\s*\]\s*/i;

/** Written as text: the browser drops what it doesn't know when it writes a style itself. */
function declare(element: Element, name: string, value: string | null | undefined): void {
  if (value) element.setAttribute('style', `${element.getAttribute('style') ?? ''}${name}:${value};`);
}

function declareIds(element: Element, { id, requestId }: { id?: string; requestId?: string | null }): void {
  declare(element, '--vq-aiBlockId', id);
  declare(element, '--vq-aiRequestId', requestId);
}

/** An answer may link to web pages, and to whom one can write or call. */
function webAddress(address: string): string {
  let decoded = address;
  try {
    decoded = decodeURI(address);
  } catch {
    // An address with a stray "%" is taken as it is.
  }
  return /^(?:https?:\/\/|mailto:|tel:)/.test(decoded) ? decoded : `http://${decoded}`;
}

function renderInline(parent: Node, items: readonly AIResultInline[]): void {
  for (const { tag, content, attrs, children, ...ids } of items) {
    if (tag === 'text') {
      if (content) parent.appendChild(inertDocument.createTextNode(content));
      continue;
    }
    const element = inertDocument.createElement(tag);
    for (const [name, value] of Object.entries(attrs)) {
      const isAddress = (tag === 'a' && name === 'href') || (tag === 'img' && name === 'src');
      element.setAttribute(name, isAddress ? webAddress(value) : value);
    }
    if (tag === 'code') element.setAttribute('style', '-vq-code:true;');
    if (tag === 'img') declare(element, '--vq-type', 'img');
    else if (tag !== 'br') {
      element.append(content);
      renderInline(element, children);
    }
    declareIds(element, ids);
    parent.appendChild(element);
  }
}

function codeMeta(language: unknown): string {
  const key = String(language ?? '').toLowerCase();
  const lang = Object.hasOwn(codeLanguageTable, key) ? codeLanguageTable[key] : codeLanguageTable.plainText;
  return JSON.stringify({ ...defaultCodeBlockMeta(), lang });
}

/** Takes the box off an item's text: "x", "", or nothing when there is none. */
function takeCheckBox(item: Element): string | undefined {
  const { firstChild } = item;
  const holder = firstChild instanceof Text || !firstChild ? item : (firstChild as Element);
  const text = holder.firstChild;
  const match = text?.nodeType === Node.TEXT_NODE ? checkBox.exec((text as Text).data) : null;
  if (!match) return;
  (text as Text).data = (text as Text).data.slice(match[0].length);
  return match[1];
}

function findTodos(list: Element): boolean {
  let found = false;
  for (const item of list.children) {
    const mark = item.localName === 'li' ? takeCheckBox(item) : undefined;
    if (mark === undefined) continue;
    found = true;
    if (!mark) continue;
    declare(item, '--vq-checked', 'true');
    item.setAttribute('data-checked', 'true');
  }
  return found;
}

function renderBlocks(parent: Node, blocks: readonly AIResultBlock[]): void {
  for (const block of blocks) {
    const element = inertDocument.createElement(block.type);
    if (!withoutIds.includes(block.type)) declareIds(element, block);
    if (block.type === 'pre') declare(element, '--vq-meta', codeMeta(block.attrs.language));
    renderInline(element, block.content);
    renderBlocks(element, block.children);
    // Nobody could write in an empty item, or in one whose code has come behind it.
    if (block.type === 'li' && !block.children.length) element.append(inertDocument.createElement('p'));
    const isTodo = block.type === 'ul' && (findTodos(element) || block.attrs.todo === true);
    if (isTodo) declare(element, '--vq-todo', 'true');
    const attrs = isTodo ? { ...block.attrs, todo: true } : block.attrs;
    for (const [name, value] of Object.entries(attrs)) element.setAttribute(name, String(value));
    parent.appendChild(element);
  }
}

const lineElements = 'p, h1, h2, h3, h4, h5, h6, pre, tr, hr, li, br';

/** The text as it reads: every line of its own, the cells of a row apart. */
function plainText(container: Element): string {
  const copy = container.cloneNode(true) as Element;
  for (const line of Array.from(copy.querySelectorAll(lineElements)).reverse()) {
    if (line.localName === 'br') line.replaceWith('\n');
    else if (!line.textContent?.endsWith('\n')) line.append('\n');
  }
  for (const cell of copy.querySelectorAll('td + td, th + th')) cell.before('\t');
  return copy.textContent.replace(/\n+$/, '');
}

/** The HTML of an answer, as a paste into the note reads it, and its plain text when asked for. */
export function renderAIResultHtml(
  blocks: readonly AIResultBlock[],
  withText = false,
): { html: string; text: string } {
  const container = inertDocument.createElement('div');
  renderBlocks(container, blocks);
  return { html: container.innerHTML, text: withText ? plainText(container) : '' };
}
