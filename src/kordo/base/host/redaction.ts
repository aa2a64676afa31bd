import { createLogFilter, whole } from '../../../common/host/redaction';

/** What never reaches a log, beside what no program logs. The shared documents are the note in another form. */
export const filterLogObject = createLogFilter({
  setup: [
    ...['realtime.yDocLocal', 'realtime.yDocRemote', 'realtime.commentYDocLocal'],
    ...['bookCover', 'search', 'find', 'rte.aiRequestInfo'],
  ],
  ...whole('ec', 'setContactMembers mathblock bookmark onlinevideo baidumap insertBaiduPanContent'),
  ...whole(
    'ec',
    'updateWemeetBlock columnheadername setbookcover rtecontent addThread replyThread editComment',
  ),
  ...whole('ec', 'aiRequest aiInsertResult aiWriteResult'),
  ec_tovrasil: ['book'],
  ...whole('qcv', 'aiRequestParams aiWriteResult codeblockContent ySelection getThread getThreadList'),
  qcv_search: ['items'],
  noti_attachmentPreview: ['name'],
  noti_commentAtMentions: ['mentions'],
});
