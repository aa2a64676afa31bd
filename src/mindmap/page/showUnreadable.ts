const words = {
  zh: ['无法以思维导图打开此笔记。', '笔记内容未作改动。'],
  en: ["This note can't be opened as a mind map.", 'It has been left as it is.'],
};

/** Says in the empty page that the note can't be read. Answers with how to take that away. */
export function showUnreadable(locale = 'zh-CN'): () => void {
  const notice = document.createElement('div');
  notice.className = 'mindmap__unreadable';
  notice.setAttribute('role', 'alert');
  const [heading, text] = [document.createElement('h2'), document.createElement('p')];
  [heading.textContent, text.textContent] = words[String(locale).startsWith('zh') ? 'zh' : 'en'];
  notice.append(heading, text);
  document.body.prepend(notice);
  return () => notice.remove();
}
