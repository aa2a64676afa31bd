import { pageCommands } from '../../../base/host/pageCommands';
import { SingleCommand } from '../../../base/plugins/SingleCommand';

const layoutClass = 'snapshotShare';

/** The page as it is drawn: with the title, and without the room that the host's bars take. */
class LayoutCommand extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  protected switchLayout(isOn: boolean, title = ''): void {
    const { surface: field, config } = this.editor!;
    document.body.classList.toggle(layoutClass, isOn);
    if (config.client !== 'mac') this.editor!.execCommand('noteheader', { title, visible: isOn });
    const offset = config.client === 'android' && document.getElementById('offset');
    if (offset) offset.style.display = isOn ? 'none' : '';
    if (config.client !== 'ios') return;
    if (isOn) {
      field.dataset.originPaddingTop ??= getComputedStyle(field).paddingTop;
      field.style.paddingTop = '0px';
    } else if (field.dataset.originPaddingTop !== undefined) {
      field.style.paddingTop = field.dataset.originPaddingTop;
      delete field.dataset.originPaddingTop;
    }
  }
}

/** The first of three commands by which the host shares a note as pictures. */
export class SnapshotStart extends LayoutCommand {
  constructor() {
    super('SnapshotStart', 'snapshotStart');
  }

  override execCommand(_: string, value?: { title?: string }): true {
    this.switchLayout(true, value?.title);
    // A host may go on to the next note without finishing.
    this.editor!.life.onEnd(() => document.body.classList.contains(layoutClass) && this.switchLayout(false));
    const { offsetHeight, offsetWidth } = this.editor!.surface;
    const header = document.querySelector('vq-noteheader')?.getBoundingClientRect().height ?? 0;
    pageCommands().notifyAsync('snapshotReady', {
      success: true,
      height: offsetHeight + header,
      width: offsetWidth,
    });
    return true;
  }
}

export class SnapshotFinish extends LayoutCommand {
  constructor() {
    super('SnapshotFinish', 'snapshotFinish');
  }

  override execCommand(): true {
    this.switchLayout(false);
    return true;
  }
}
