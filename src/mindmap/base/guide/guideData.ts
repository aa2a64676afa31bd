export interface GuideTip {
  id: string;
  /** The picture for a client's platform; an empty text for none. */
  url: (platform: string) => string;
  title: string;
  desc: string;
}

export interface GuideTips {
  /** Shown by themselves, in the window's corner. */
  randomData: readonly GuideTip[];
  /** Shown beside the control that each introduces. */
  directivityData: readonly GuideTip[];
}

/** By tip: whether it is still to be shown. */
export interface GuideStatus {
  randomStatus: Record<string, boolean>;
  directivityStatus: Record<string, boolean>;
}

export const VERSIONNUMBER = 2;
/** The host keeps the status under this key; with a new number every tip shows again. */
export const VERSION = `version${VERSIONNUMBER}`;

export const aiAnnouncement = {
  title: '澜屿 AI 现已开启体验',
  desc: '现在加入，成为第一批感受它的人。',
};

export const PopupData = {
  mindmapData: { randomData: [], directivityData: [{ id: 'ai', url: () => '', ...aiAnnouncement }] },
  outlineData: { randomData: [], directivityData: [] },
} satisfies Record<string, GuideTips>;

/** Before the host knows better. What is dismissed stays so while the page lives. */
export const PopupCacheStatus = {
  mindmapCache: { randomStatus: {}, directivityStatus: { ai: true } },
  outlineCache: { randomStatus: {}, directivityStatus: {} },
} satisfies Record<string, GuideStatus>;
