import katex from 'katex';
import 'katex/dist/katex.min.css';
import { escapeMarkup } from '../../../common/text/escapeMarkup';

const errorPrefix = 'KaTeX parse error:';

export interface TypesetFormula {
  /** The formula, or what is wrong with it. */
  html: string;
  isValid: boolean;
}

/** Typesets TeX in display mode. `parseError` introduces the message about a mistake in it. */
export function typesetFormula(tex: string, parseError: string): TypesetFormula {
  try {
    const html = katex.renderToString(tex, {
      displayMode: true,
      output: 'html',
      strict: false,
      throwOnError: true,
      errorColor: '#cc0000',
      macros: {},
      // In em: a rule or a space of any size would stretch the page.
      maxSize: 50,
    });
    return { html, isValid: true };
  } catch (error) {
    // What the typesetter can't draw, such as "\textbf{\texttt{a}}", it tells in words for its makers.
    const message =
      error instanceof katex.ParseError ? error.message.replace(errorPrefix, parseError) : parseError;
    // The message quotes the formula, which is text and no markup.
    return { html: escapeMarkup(message), isValid: false };
  }
}
