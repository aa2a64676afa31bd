/** What the input shows as an example of a scenario's prompt, to Chinese writers. */
export const examplePrompts: { readonly [scenario: string]: string } = {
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
