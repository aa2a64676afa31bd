/*
 * Turns the flat tokens of markdown-it into a tree of blocks with their inline content. A token's
 * `nesting` steers both readers: 1 opens an element, 0 stands alone and -1 closes. Each keeps a
 * stack of what is open, whose last entry receives what comes next.
 */
import type { Token } from 'markdown-it';
import type { AIRequestInfo, AIResultBlock, AIResultInline } from './answerTypes';

export interface ReadContext {
  info?: AIRequestInfo;
  /**
   * Must be called in the order of the tokens: `GrowingAnswer` gives a part its known ids back by
   * position, so another order would hand them to other elements.
   */
  newId: () => string;
}

const attrsOf = ({ attrs }: Token): Record<string, string> =>
  Object.fromEntries((attrs ?? []).map(([name, value]) => [name, String(value)]));

function readInline(tokens: readonly Token[], { info, newId }: ReadContext): AIResultInline[] {
  const items: AIResultInline[] = [];
  const open: AIResultInline[] = [];
  for (const token of tokens) {
    const parent = open.at(-1);
    const siblings = parent?.children ?? items;
    if (token.nesting < 0) open.pop();
    else if (token.type === 'text') {
      // An element's `content` is rendered before its children, so only text ahead of the first
      // child may go there. In "**a `b` c**" the `strong` holds "a ", and " c" becomes a child
      // behind the code.
      if (parent && !siblings.length) parent.content += token.content;
      else if (token.content) siblings.push({ tag: 'text', content: token.content, attrs: {}, children: [] });
    } else {
      const element: AIResultInline = {
        tag: token.tag,
        content: token.content,
        attrs: attrsOf(token),
        children: [],
        id: newId(),
        requestId: info?.requestId,
      };
      siblings.push(element);
      if (token.nesting > 0) open.push(element);
    }
  }
  return items;
}

/** Code has no place inside other blocks: it follows them. */
const isCode = ({ type }: Token) => type === 'fence' || type === 'code_block';

/** Builds the blocks that the tokens of a markdown text describe. */
export function readTokens(tokens: readonly Token[], context: ReadContext): AIResultBlock[] {
  const { info, newId } = context;
  const blocks: AIResultBlock[] = [];
  const open: AIResultBlock[] = [];
  for (const token of tokens) {
    const parent = open.at(-1);
    if (token.nesting < 0) {
      if (parent) parent.closed = true;
      open.pop();
    } else if (token.type === 'inline') {
      if (!parent) continue;
      // This is the source of the line, with its markdown signs still in it.
      parent.contentText += token.content;
      parent.content.push(...readInline(token.children ?? [], context));
    } else {
      const block: AIResultBlock = {
        requestId: info?.requestId,
        id: newId(),
        ...(parent && { parentId: parent.id }),
        type: token.tag,
        attrs: attrsOf(token),
        closed: false,
        children: [],
        content: [],
        contentText: '',
      };
      if (isCode(token)) {
        const language = token.info.trim();
        const text: AIResultInline = { tag: 'text', content: token.content, attrs: {}, children: [] };
        Object.assign(block, {
          type: 'pre',
          attrs: language ? { language } : {},
          closed: true,
          content: [text],
          contentText: token.content,
        });
        // Goes to the top level even when a list is open, but `parentId` still names the item it
        // stood in.
        blocks.push(block);
      } else {
        // Added when it opens: its children and text are filled into the same object later.
        (parent?.children ?? blocks).push(block);
        if (token.nesting > 0) open.push(block);
      }
    }
  }
  const scenario = info?.scenarioName;
  if (scenario === 'todo-list' || info?.meta?.originScenarioName === 'todo-list') makeTodoLists(blocks);
  return blocks;
}

function makeTodoLists(blocks: readonly AIResultBlock[]): void {
  for (const block of blocks) {
    if (block.type === 'ul' || block.type === 'ol') {
      // The renderer makes tasks of a `ul` only, so a numbered list has to change its type too.
      block.type = 'ul';
      block.attrs.todo = true;
    }
    makeTodoLists(block.children);
  }
}
