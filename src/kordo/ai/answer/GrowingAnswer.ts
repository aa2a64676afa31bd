import type { Env, Token } from 'markdown-it';
import { randomBase64UrlId } from '../../base/document/ids';
import { answerParser } from './answerParser';
import type { AIRequestInfo, AIResultBlock } from './answerTypes';
import { readTokens } from './readTokens';
import { withoutWrap } from './withoutWrap';

/** What one paragraph, list or other top-level block of an answer's text became. */
export interface AnswerPart {
  readonly blocks: readonly AIResultBlock[];
  /** The ids in the blocks: a part that is read again keeps them. */
  readonly ids: readonly string[];
}

const targetsOf = ({ references = {} }: Env) => JSON.stringify(references);

/** The tokens of each top-level block, with the line it starts on. */
function group(tokens: readonly Token[]): { line: number; tokens: Token[] }[] {
  const groups: { line: number; tokens: Token[] }[] = [];
  for (const token of tokens) {
    if (token.level === 0 && token.nesting >= 0) groups.push({ line: token.map?.[0] ?? 0, tokens: [] });
    groups.at(-1)?.tokens.push(token);
  }
  return groups;
}

function offsetOfLine(text: string, line: number): number {
  let offset = 0;
  for (let i = 0; i < line; i++) offset = text.indexOf('\n', offset) + 1;
  return offset;
}

/**
 * An answer that arrives piece by piece. Only the end of its text is read again: a part that more text
 * can't change stays the same object.
 */
export class GrowingAnswer {
  parts: readonly AnswerPart[] = [];

  /** The text that won't be read again, how many parts it made, and the link targets it defines. */
  private settled = { text: '', parts: 0, references: {} as Env['references'] };

  /** All link targets that the parts were read with. */
  private targets = '{}';

  constructor(private readonly info?: AIRequestInfo) {}

  get blocks(): AIResultBlock[] {
    return this.parts.flatMap(({ blocks }) => blocks);
  }

  update(source: string): readonly AnswerPart[] {
    const text = withoutWrap(source.includes('\r') ? source.replace(/\r\n?/g, '\n') : source);
    if (!text.startsWith(this.settled.text)) this.settled = { text: '', parts: 0, references: {} };
    let { settled } = this;
    let env: Env = { references: { ...settled.references } };
    let rest = text.slice(settled.text.length);
    let groups = group(answerParser().parse(rest, env));
    if (settled.text && this.targets !== targetsOf(env)) {
      // A new target also makes links of what came before it.
      settled = { text: '', parts: 0, references: {} };
      env = {};
      rest = text;
      groups = group(answerParser().parse(rest, env));
    }

    this.targets = targetsOf(env);
    this.parts = [
      ...this.parts.slice(0, settled.parts),
      ...groups.map(({ tokens }, i) => this.read(tokens, this.parts[settled.parts + i]?.ids)),
    ];
    this.settle(text, rest, settled, groups);
    return this.parts;
  }

  private read(tokens: readonly Token[], known: readonly string[] = []): AnswerPart {
    const ids: string[] = [];
    const newId = () => {
      const id = known[ids.length] ?? randomBase64UrlId();
      ids.push(id);
      return id;
    };
    return { blocks: readTokens(tokens, { info: this.info, newId }), ids };
  }

  /** What the last two lines begin may still turn out to belong to the block before. */
  private settle(
    text: string,
    rest: string,
    settled: GrowingAnswer['settled'],
    groups: readonly { line: number }[],
  ): void {
    const lastLine = rest.split('\n').length - 1;
    const last = groups.filter(({ line }) => line <= lastLine - 2).length - 1;
    this.settled = settled;
    if (last <= 0) return;
    const end = text.length - rest.length + offsetOfLine(rest, groups[last].line);
    const known: Env = { references: {} };
    if (this.targets !== '{}') answerParser().parse(text.slice(0, end), known);
    this.settled = {
      text: text.slice(0, end),
      parts: settled.parts + last,
      references: known.references ?? {},
    };
  }
}
