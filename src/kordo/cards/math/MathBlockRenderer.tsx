/*
 * Decodes the latex attribute of a formula node, typesets it, and sets the sanitized markup as the
 * content of a vq-mathblock element, whose ref and clicks go to the caller.
 */
import type { Node } from 'prosemirror-model';
import { createElement, type MouseEventHandler, useMemo } from 'react';
import { kordoL10n } from '../../base/l10n/localizer';
import { decodeLatex } from '../../base/text/latexCodec';
import { sanitizeBasic } from '../../base/vqml/sanitizerProfiles';
import { typesetFormula } from './typesetFormula';

export interface MathBlockRendererProps {
  node: Node;
  /** Gets the formula's element. */
  container: (element: HTMLElement | null) => void;
  handleClick: MouseEventHandler;
}

/** The typeset formula, or what is wrong with it. */
export default function MathBlockRenderer({ node, container, handleClick }: MathBlockRendererProps) {
  const { latex } = node.attrs;
  // Hovering and selecting render the block again; with latex as the only dependency, the formula
  // is typeset anew only when its source changes.
  const html = useMemo(
    () => sanitizeBasic(typesetFormula(decodeLatex(latex), kordoL10n.t('MathDialog.parseError')).html),
    [latex],
  );
  return createElement('vq-mathblock', {
    ref: container,
    onClick: handleClick,
    // biome-ignore lint/security/noDangerouslySetInnerHtml: it is sanitized.
    dangerouslySetInnerHTML: { __html: html },
  });
}
