/** The content sites that the site clipper knows, by their hosts. */
const sites = {
  weChatArticle: /mp\.weixin\.qq\.com/i,
  renmin: /wap\.peopleapp\.com/i,
  weibo: /m\.weibo/i,
  touTiao: /m\.toutiao\.com/i,
  zhihu: /zhihu\.com/i,
  csdn: /csdn\.net/i,
  baiduNews: /mbd\.baidu\.com/i,
  xuexiQiangGuo: /article\.xuexi\.cn/i,
  douyin: /douyin\.com/i,
  xiaohongshu: /xiaohongshu\.com/i,
  bilibili: /m\.bilibili\.com/i,
  cnHealthCare: /cn-healthcare\.com/i,
};

export const isSite = (site: keyof typeof sites): boolean => sites[site].test(location.host);
