/** Says in the empty page that the note can't be read. Answers with how to take that away. */
export function showUnreadable(locale = 'zh-CN'): () => void {
  const notice = document.createElement('p');
  notice.className = 'mindmap__unreadable';
  notice.setAttribute('role', 'alert');
  notice.textContent = String(locale).startsWith('zh')
    ? '无法以思维导图打开此笔记。笔记内容未作改动。'
    : "This note can't be opened as a mind map. It has been left as it is.";
  document.body.prepend(notice);
  return () => notice.remove();
}
