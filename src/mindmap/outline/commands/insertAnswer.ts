import DOMPurify from 'dompurify';
import { parseInert } from '../../../common/dom/inertDocument';
import { parseJson } from '../../../common/text/parseJson';
import { isDesktopClient } from '../../base/platform';
import { batchGenerateNodes } from '../../base/tree/batchGenerateNodes';
import { Toast } from '../../base/ui/Toast';
import { storeText } from '../editing/openText';
import { batchUpdateNodes, cancelEditNode } from '../store/actions';
import { appStore } from '../store/appStore';

const { dispatch, getState } = appStore;

function tellUser(info: string): void {
  const { platform, eventManager } = getState();
  if (isDesktopClient(platform)) Toast.info(info);
  else eventManager?.dispatch('notify', { info });
}

const withoutNodes: { readonly [caller: string]: string } = {
  toolbar: '这个问题难到我啦，换一个试试',
  leftbar: '没有答案，无法插入节点',
};

/** Turns the lists of an AI answer into items below the one being written. */
export function insertAnswer(_name: string, value: string): boolean | undefined {
  const { nodeString, type } = parseJson(value);
  if (!nodeString) return false;
  const { editNodeId } = getState();
  if (!editNodeId && type !== 'toolbar') {
    tellUser('请选中插入的节点位置');
    return false;
  }
  storeText();
  dispatch(cancelEditNode());
  const node = parseInert(DOMPurify.sanitize(nodeString));
  const [batchNodes, batchNodeAmount] = batchGenerateNodes({ node, parentId: editNodeId });
  if (batchNodes.length === 0) {
    if (Object.hasOwn(withoutNodes, type)) tellUser(withoutNodes[type]);
    return false;
  }
  dispatch(batchUpdateNodes({ batchNodes, editNodeId, batchNodeAmount }));
}
