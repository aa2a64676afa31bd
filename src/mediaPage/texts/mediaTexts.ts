/*
 * Holds the page's wording in Chinese and English as two nested trees, whose leaves are strings or
 * functions that build a string. translate takes the tree of the page's language, walks it along a
 * dotted key such as player.play, and calls a function it meets with the caller's parameters. It
 * doesn't fall back from one tree to the other, so renaming a key means changing both trees and
 * the places that ask for it.
 */
import { MediaContentClass } from '../base/mediaRecords';

/**
 * The parameters arrive in the order of translate's params array. They are unknown here, so the
 * compiler checks neither their number nor their order; one that is put straight into a text but
 * left out by the caller shows as the word undefined.
 */
type Template = (...params: unknown[]) => string;
/**
 * Names are open, so a misspelt one compiles. It comes to light at run time, when translate logs a
 * warning and gives back the key.
 */
export interface TextTree {
  readonly [name: string]: string | Template | TextTree;
}

/**
 * Anything but SIMPLE_NOTE, a missing class included, gets the wording for summaries.
 */
const isSimple = (contentClass: unknown) => contentClass === MediaContentClass.SIMPLE_NOTE;

const zh: TextTree = {
  common: { original: '语音文稿', note: '笔记' },
  player: { play: '播放', pause: '暂停', position: '播放进度' },
  audioNote: {
    dialogTitleAbandonPolish: '要放弃AI润色，开始编辑笔记吗？',
    dialogDescriptionAbandonPolish: '放弃后，无法再对当前笔记进行AI润色',
    dialogTitleAbandonConvert: '要放弃语音转写，开始编辑笔记吗？',
    dialogDescriptionAbandonConvert: '放弃后，无法再对当前笔记进行转写、润色',
    noContent: '暂无内容',
  },
  meetingNote: {
    transcript: '录音文稿',
    aiSummary: 'AI总结',
    speaker: '说话人',
    dialogTitleAbandonConvert: '要放弃语音转写，开始编辑笔记吗？',
    dialogDescriptionAbandonConvert: '放弃后，无法再对当前笔记进行转写、总结',
    dialogTitleAbandonPolish: '要放弃AI总结，开始编辑笔记吗？',
    dialogDescriptionAbandonPolish: '放弃后，无法再对当前笔记进行AI总结',
    playbackSpeed: '播放速度',
    normalSpeed: '1.0x (正常倍速)',
    forwardButton: '前进',
    backwardButton: '后退',
    invalidDialogue: '未识别到有效文本',
    originalContentDroped: '原文不存在或已放弃转写',
  },
  components: {
    confirmDialog: { confirm: '确定', cancel: '取消', abandon: '放弃' },
    copyButton: { copyText: '复制全文', copySuccess: '复制成功' },
    statusOverlay: {
      transcriptFailedTitle: '分析失败',
      summaryFailedTitle: '总结失败',
      transcriptFailed: '语音分析失败，可点击下方按钮重试',
      summaryFailed: 'AI总结失败，可点击下方按钮重试',
      polishFailed: 'AI润色失败',
      notStartedTranscript: '笔记未进行语音转写',
      notStartedSummary: 'AI总结未开始',
      notStartedPolish: 'AI润色未开始',
      processingTitle: '语音转录中...',
      processingDesc: '该过程需要几分钟完成，\n您可以离开此页面，任务仍会继续',
      processingTranscript: 'AI分析中...',
      processingSummary: 'AI总结中...',
      processingPolish: 'AI润色中...',
      retry: '重试',
      startTranscript: '开始 AI 分析',
      startSummary: '开始总结',
      startPolish: '开始润色',
      edit: '编辑',
      // For a simple note this gives AI润色的使用次数, a line break, then 已达上限; for others it begins with
      // AI总结.
      countLimit: contentClass => `${isSimple(contentClass) ? 'AI润色' : 'AI总结'}的使用次数\n已达上限`,
      // Takes the class third, where countLimit takes it first. Both times are inserted as they
      // come, so the caller formats them.
      durationLimit: (remaining, audio, contentClass) =>
        `转写剩余时长 ${remaining}，录音时长 ${audio}\n无法显示${isSimple(contentClass) ? '润色内容' : 'AI总结'}`,
    },
  },
};

const en: TextTree = {
  common: { original: 'Transcript', note: 'Note' },
  player: { play: 'Play', pause: 'Pause', position: 'Position' },
  audioNote: {
    dialogTitleAbandonPolish: 'Discard AI Enhance and start editing the note?',
    dialogDescriptionAbandonPolish: "After discarding, you won't be able to AI Enhance this note.",
    dialogTitleAbandonConvert: 'Discard voice transcription and start editing the note?',
    dialogDescriptionAbandonConvert:
      "After discarding, you won't be able to transcribe or AI Enhance this note.",
    noContent: 'No valid text detected\u200b',
  },
  meetingNote: {
    transcript: 'Transcript',
    aiSummary: 'AI Summary',
    speaker: 'Speaker ',
    dialogTitleAbandonConvert: 'Discard voice transcription and start editing the note?',
    dialogDescriptionAbandonConvert:
      "After discarding, you won't be able to transcribe or summarize this note.",
    dialogTitleAbandonPolish: 'Discard summarization and start editing the note?',
    dialogDescriptionAbandonPolish: "After discarding, you won't be able to summarize this note.",
    playbackSpeed: 'Playback Speed\u200b',
    normalSpeed: '1.0x (\u200bNormal)',
    forwardButton: 'Forward',
    backwardButton: 'Backward',
    invalidDialogue: 'No valid text detected\u200b',
    originalContentDroped: 'Transcript not found or transcription canceled.',
  },
  components: {
    confirmDialog: { confirm: 'Confirm', cancel: 'Cancel', abandon: 'Discard' },
    copyButton: { copyText: 'Copy Full Text', copySuccess: 'Copied to Clipboard' },
    statusOverlay: {
      transcriptFailedTitle: 'Analysis Failed',
      summaryFailedTitle: 'Summary Failed',
      transcriptFailed: 'Speech-to-Text Failed.',
      summaryFailed: 'AI Summary Failed.',
      polishFailed: 'Optimization failed.',
      sensitiveContent: 'Optimization failed, may contain sensitive or violating information.',
      serviceUnavailable: 'Service unavailable.',
      networkError: 'Network error. Operation failed',
      notStartedTranscript: 'Note not transcribed.',
      notStartedSummary: 'AI Summary Not Started\u200b',
      notStartedPolish: 'AI Optimizing Not Started\u200b',
      processingTitle: 'Transcribing...',
      processingDesc: 'This process may take a few minutes.\nYou can leave this page, the task will continue',
      processingTranscript: 'Processing…',
      processingSummary: 'AI Summarizing...',
      processingPolish: 'AI Optimizing...',
      retry: 'Retry',
      startTranscript: 'Start Speech-to-Text',
      startSummary: 'Start AI Summary',
      startPolish: 'Start AI Optimize',
      edit: 'Edit',
      // The break falls inside the sentence, so the second line begins with the word of.
      countLimit: contentClass =>
        `You have reached the limit\nof ${isSimple(contentClass) ? 'AI Optimize' : 'AI Summary'} uses.`,
      // With 05:00, 12:30 and a simple note the first line reads: Transcription time left: 05:00,
      // recording: 12:30.
      durationLimit: (remaining, audio, contentClass) =>
        `Transcription time left: ${remaining}, recording: ${audio}.\n${
          isSimple(contentClass) ? 'The optimized text' : 'The AI summary'
        } can't be shown.`,
    },
  },
};

/**
 * The names of this object make up the type MediaLanguage. A further tree widens that type, but
 * isLanguage compares with zh and en by name and has to be extended with it.
 */
export const mediaTexts = { zh, en };
