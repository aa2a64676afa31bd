import { type ReactNode, useRef } from 'react';
import { createPortal } from 'react-dom';
import { FloatingPanel, type FloatingPanelProps } from '../../../common/ui/popover/FloatingPanel';
import { noteLives } from '../../base/editor/noteLives';
import { rectInWindow } from '../../base/geometry/domGeometry';
import { useReturnFocus } from '../../base/writer/useReturnFocus';

interface ToolPopoverProps extends Pick<FloatingPanelProps, 'label' | 'placement' | 'onClose'> {
  anchor: HTMLElement;
  className?: string;
  /** The keyboard, which was in the panel, goes elsewhere than to the button that opened it. */
  onLeaveByKey?: () => void;
  children: ReactNode;
}

const identifier = 'codeblock-tool-popover';

/** A panel of the toolbar. It lies outside the note, so that nothing in it counts as writing. */
export function ToolPopover({
  anchor,
  className = '',
  onLeaveByKey = () => anchor.focus(),
  children,
  ...panel
}: ToolPopoverProps) {
  const box = useRef<HTMLDivElement>(null);
  useReturnFocus();
  return createPortal(
    <FloatingPanel
      {...panel}
      note={{ lives: noteLives }}
      anchor={() => rectInWindow(anchor)}
      context={anchor}
      onEscape={() => {
        const hadFocus = box.current?.contains(document.activeElement);
        panel.onClose();
        if (hadFocus) onLeaveByKey();
      }}
      // A menu stays open under its submenu.
      toggle={`[data-identifier="${identifier}"], .cm-tools [aria-expanded="true"]`}
    >
      <div ref={box} data-identifier={identifier} className={className}>
        {children}
      </div>
    </FloatingPanel>,
    document.getElementById('vq-components') ?? document.body,
  );
}
