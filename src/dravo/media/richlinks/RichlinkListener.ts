import type { Editor } from '../../base/editor/Editor';
import { EventType } from '../../base/field/eventTypes';
import { BasePlugin, type CommandEvent } from '../../base/plugins/BasePlugin';
import { all, componentElementFor, decorate, offer, redraw } from './richlink';
import './richlinks.css';

/** Hands what happens on a card to the service that it belongs to. */
export class RichlinkListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('dravo.listeners.RichlinkListener');
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    editor.on(EventType.LINKS_CREATED, ({ links }: { links: HTMLAnchorElement[] }) => {
      for (const link of links) decorate(link, editor);
    });
  }

  private offer(name: 'handleClick' | 'handleMouseMove' | 'handleMouseOut', event: MouseEvent): unknown {
    const card = componentElementFor(event.target as Node);
    return card ? offer(name, card, event, this.editor!) : undefined;
  }

  /** So a page that turns dark, or light, has all that is drawn in it drawn again. */
  override handleAfterExecCommand({ command }: CommandEvent): void {
    if (command === 'forceRenderResource')
      for (const card of all(this.editor!.field)) redraw(card, this.editor!);
  }

  override handleClick(event: MouseEvent): unknown {
    return this.offer('handleClick', event);
  }

  override handleMouseMove(event: MouseEvent): unknown {
    return this.offer('handleMouseMove', event);
  }

  override handleMouseOut(event: MouseEvent): unknown {
    return this.offer('handleMouseOut', event);
  }
}
