import { parseJson } from '../../../common/text/parseJson';
import { cleanForeignMarkup } from '../../../common/trust/cleanMarkup';
import { batchGenerateNodes } from '../../base/tree/batchGenerateNodes';
import { tellUser } from '../../base/ui/tellUser';
import { batchUpdateNodes, cancelEditNode } from '../store/actions';
import { appStore } from '../store/appStore';
import { report } from '../store/report';

const { dispatch, getState } = appStore;

const tell = (info: string) => tellUser({ platform: getState().platform, dispatch: report }, info);

const withoutNodes: { readonly [caller: string]: string } = {
  toolbar: '这个问题难到我啦，换一个试试',
  leftbar: '没有答案，无法插入节点',
};

/** Turns the lists of an AI answer into items below the one being written. */
export function insertAnswer(_name: string, value: string): boolean | undefined {
  const { nodeString, type } = parseJson<{ nodeString?: string; type: string }>(value);
  if (!nodeString) return false;
  const { editNodeId } = getState();
  if (!editNodeId && type !== 'toolbar') {
    tell('请选中插入的节点位置');
    return false;
  }
  // An answer to the item's own text comes while one writes on: closed, the text would lose the next letters.
  if (type !== 'toolbar') dispatch(cancelEditNode());
  const node = cleanForeignMarkup(nodeString);
  const [batchNodes] = batchGenerateNodes({ node, parentId: editNodeId });
  if (batchNodes.length === 0) {
    if (Object.hasOwn(withoutNodes, type)) tell(withoutNodes[type]);
    return false;
  }
  dispatch(batchUpdateNodes({ batchNodes, editNodeId }));
}
