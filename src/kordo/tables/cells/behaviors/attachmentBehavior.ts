import { TextSelection } from 'prosemirror-state';
import { getLogger } from '../../../../common/log/loggers';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { type IconSymbol, provideSymbol } from '../../../../common/ui/icons/iconSprite';
import { platform } from '../../../base/config/platform';
import { HostNotifier } from '../../../base/host/hostNotifier';
import { kordoL10n } from '../../../base/l10n/localizer';
import { createSvgIcon } from '../../../base/page/domNodes';
import { editorIcons } from '../../../base/widgets/editorIcons';
import { isEmpty } from '../cellValues';
import { type CellContext, CellTypeBehavior, type CellUpdate } from './CellTypeBehavior';

const log = getLogger('tables');

function icon({ id, viewBox }: IconSymbol, size: number): SVGSVGElement {
  provideSymbol(id);
  const svg = createSvgIcon(viewBox, id);
  for (const side of ['width', 'height']) svg.setAttribute(side, String(size));
  svg.setAttribute('aria-hidden', 'true');
  return svg;
}

export class AttachmentTypeBehaviorManager extends CellTypeBehavior {
  private button?: HTMLButtonElement;
  private placeholder?: HTMLElement;

  private draw({ node, view, getPos }: CellContext): void {
    const layer = this.viewContainer;
    if (!layer) return;
    if (!this.button) {
      this.button = document.createElement('button');
      this.button.type = 'button';
      this.button.className = 'attachment-add';
      this.button.append(icon(commonIcons.plus, 20));
      this.placeholder = document.createElement('span');
      this.placeholder.className = 'attachment-placeholder';
      const hint = platform.getIsMobileClient() ? kordoL10n.t('Click add Attachment') : '拖拽附件到这';
      this.placeholder.append(icon(editorIcons.attachment, 16), hint);
      layer.replaceChildren(this.button, this.placeholder);
    }
    this.button.onclick = event => {
      event.stopPropagation();
      this.insert({ view, getPos });
    };
    this.button.setAttribute('aria-label', kordoL10n.t('Table insert').trim());
    this.placeholder!.hidden = !isEmpty(node);
  }

  /** The host lets the user choose files, and puts them into the cell that waits for them. */
  private insert({ view, getPos }: Pick<CellContext, 'view' | 'getPos'>): void {
    const pos = getPos();
    const cell = pos === undefined ? null : view.state.doc.nodeAt(pos);
    if (!view.editable || !cell) return;
    try {
      const { tr, doc } = view.state;
      const $end = doc.resolve(pos! + cell.nodeSize - 1);
      view.dispatch(tr.setSelection(TextSelection.near($end, -1)).setMeta('addToHistory', false));
      view.waitInsertResourceCellId = cell.attrs.blockId;
    } catch (error) {
      log.error('AttachmentTypeBehaviorManager: 插入附件失败', error);
    }
    HostNotifier.send('selectResource');
    if (platform.getIsMobileClient()) HostNotifier.send('insertAttachment');
  }

  syncStyleToViewContainer(context: CellContext): void {
    this.draw(context);
  }

  protected _nodeContentChange(update: CellUpdate): void {
    this.draw(update);
  }
}
