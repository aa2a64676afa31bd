/*
 * Works out what the assistant's input displays when empty and the box that its popover takes.
 * Both depend on the client's isChinese flag in the store, which admits example prompts and sets
 * the least width; the rest of the box is measured from the live editor at each call.
 */
import { getEditorInstance } from '../../base/editor/editorInstance';
import { kordoL10n } from '../../base/l10n/localizer';
import { editorStore } from '../../base/store/editorStore';
import { AIPopoverMode, AIPopoverStatus } from './popoverStates';

/** What the input shows as an example of a scenario's prompt, to Chinese writers. */
const examplePrompts: { readonly [scenario: string]: string } = {
  outline: '写一份关于「时间管理」的分享大纲',
  article: '写一篇关于「如何养成阅读习惯」的文章',
  'social-media': '写一条推荐周末徒步路线的社交媒体文案',
  brainstorm: '为读书会想十个讨论话题',
  'todo-list': '列一份搬家前的待办清单',
  email: '写一封邀请同事参加项目复盘会的邮件',
  'meeting-agenda': '写一份一小时产品评审会的议程',
  'press-release': '写一篇新产品发布的新闻稿',
  'job-description': '写一份前端工程师的职位描述',
  'weekly-report': '写一份本周工作周报，包括进展、问题和下周计划',
  story: '写一个发生在雨夜车站的短故事',
  poem: '写一首关于秋天的诗',
};

const leastWidth = { chinese: 500, other: 560 };

/** A scenario's example, where the input shows one. */
export function examplePromptOf(scenarioName: string | null): string | undefined {
  // Object.hasOwn keeps a name such as "toString" from finding an inherited member.
  const isKnown = scenarioName && Object.hasOwn(examplePrompts, scenarioName);
  return isKnown && editorStore.getState().client.isChinese ? examplePrompts[scenarioName] : undefined;
}

export function getInputPlaceholder(status: string, mode: string, scenarioName: string | null): string {
  if (status === AIPopoverStatus.Complete) return kordoL10n.t('ai write next');
  const example = examplePromptOf(scenarioName);
  if (mode !== AIPopoverMode.SelectedText) return example ?? kordoL10n.t('ai helps me write');
  // An unknown scenario gets "how to edit"; null gets the text that also offers a choice.
  return scenarioName ? (example ?? kordoL10n.t('ai how to edit')) : kordoL10n.t('ai how to edit or choose');
}

/** Where the popover stands in the page, below the caret. */
export function getPopoverGeometry(
  position: unknown,
): { width: number; left: number; top: number } | undefined {
  const view = getEditorInstance()?.view;
  if (!view?.state.doc || typeof position !== 'number') return;
  const style = getComputedStyle(view.dom);
  const left = Number.parseFloat(style.paddingLeft) || 0;
  const right = Number.parseFloat(style.paddingRight) || 0;
  const least = editorStore.getState().client.isChinese ? leastWidth.chinese : leastWidth.other;
  // coordsAtPos throws beyond the document, so position 55 in a document of size 40 becomes 40.
  // Its result counts from the viewport, hence scrollY below.
  const { bottom } = view.coordsAtPos(Math.min(position, view.state.doc.content.size));
  // clientWidth includes the padding: 600 less 40 on both sides leaves 520, which stands for
  // Chinese but rises to 560 otherwise.
  return {
    width: Math.max(view.dom.clientWidth - left - right, least),
    left,
    top: bottom + window.scrollY,
  };
}
