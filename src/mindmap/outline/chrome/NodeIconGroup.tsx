/*
 * Puts an icon selector built outside React into a box that React renders, and sends each picked
 * icon to the store for the node being written.
 */
import { useLayoutEffect, useRef } from 'react';
import { createIconSelector } from '../../base/icons/iconSelector';
import { editNodeIcon } from '../store/actions';
import { appStore } from '../store/appStore';
import { track } from '../store/report';
import '../../base/ui/controls.css';

function pick(icon: string): void {
  const { editNodeId, eventManager } = appStore.getState();
  // Without a node being written or an event manager, a pick does nothing and isn't tracked.
  if (!editNodeId || !eventManager) return;
  appStore.dispatch(editNodeIcon({ nodeId: editNodeId, icons: [icon] }));
  track('leftbar', 'click_icon');
}

/** The icons that the node being written can carry. */
export function NodeIconGroup() {
  const host = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // Replacing the children keeps a second run of the effect from adding a second selector.
    host.current?.replaceChildren(createIconSelector(pick));
  }, []);
  return <div ref={host} className="outline__icon-group" />;
}
