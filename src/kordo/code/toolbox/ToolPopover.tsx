import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { FloatingPanel, type FloatingPanelProps } from '../../../common/ui/popover/FloatingPanel';
import { noteLives } from '../../base/editor/noteLives';

interface ToolPopoverProps extends Pick<FloatingPanelProps, 'label' | 'placement' | 'onClose'> {
  anchor: Element;
  className?: string;
  children: ReactNode;
}

const identifier = 'codeblock-tool-popover';

/** A panel of the toolbar. It lies outside the note, so that nothing in it counts as writing. */
export function ToolPopover({ anchor, className = '', children, ...panel }: ToolPopoverProps) {
  return createPortal(
    <FloatingPanel
      {...panel}
      note={{ lives: noteLives }}
      anchor={() => anchor.getBoundingClientRect()}
      context={anchor}
      // A menu stays open under its submenu.
      toggle={`[data-identifier="${identifier}"], .cm-tools [aria-expanded="true"]`}
    >
      <div data-identifier={identifier} className={className}>
        {children}
      </div>
    </FloatingPanel>,
    document.getElementById('vq-components') ?? document.body,
  );
}
