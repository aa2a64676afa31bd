/*
 * Reads from the open document and its address what kind of page it is, and which title, query,
 * canonical address or PDF address it has; nothing is remembered, so an answer holds only for the
 * moment of the call.
 */
import type { SearchEngine } from './searchEngines';

const documentViewer = /^https?:\/\/docs\.google\.com\/viewer\?url=./;
const mailAddress = 'https://mail.google.com/mail/';
/** A browser extension that shows PDF files puts its own address in front of theirs. */
const viewerExtension = /^chrome-extension:\/\/[a-p]{32}\/((?:https?|ftp|file):.+)$/s;

/** The page's title; on a result page without the engine's name. */
export function pageTitle(engine?: SearchEngine): string {
  const { title } = document;
  if (!engine) return title.trim();
  if (engine.titleTrim) return (engine.titleTrim.exec(title)?.[1] ?? title).trim();
  // Only the last part goes: 'ebb - flow - Bing' becomes 'ebb - flow'. A title without a divider
  // stays whole.
  const parts = title.split(' - ');
  return (parts.length > 1 ? title.replace(` - ${parts[parts.length - 1]}`, () => '') : title).trim();
}

export function searchQuery(engine?: SearchEngine): string | null {
  const box = engine && document.querySelector<HTMLInputElement>(engine.searchBox);
  return box?.value?.trim() || null;
}

export const isGmail = (): boolean => location.href.startsWith(mailAddress);

export const isGmailThread = (): boolean =>
  isGmail() && document.querySelector("span > div > span > [src='images/cleardot.gif']") !== null;

export const canonicalUrl = (): string | null =>
  isGmail() ? null : (document.querySelector<HTMLLinkElement>("link[rel='canonical']")?.href ?? null);

/**
 * Gives the part after the extension's id, as it stands there, or null for any other address.
 */
export const addressInViewerExtension = (address = location.href): string | null =>
  viewerExtension.exec(address)?.[1] ?? null;

function addressInDocumentViewer(): string | null {
  const script = [...document.scripts].find(({ text }) => text.includes('gviewApp.setFileData'));
  if (!script || !/mimeType.+application\/pdf/.test(script.text)) return null;
  const value = /url=([^&]*)/.exec(location.href)?.[1] ?? '';
  try {
    return decodeURIComponent(value);
  } catch {
    // A malformed percent sequence makes decodeURIComponent throw; the value is then returned
    // undecoded.
    return value;
  }
}

/** The PDF document that the page shows, if it shows one. */
export function pdfUrl(): string | null {
  // An embedded PDF wins over what the page's address says.
  const embed = document.querySelector<HTMLEmbedElement>("embed[type='application/pdf']");
  if (embed) return embed.src;
  return documentViewer.test(location.href) ? addressInDocumentViewer() : addressInViewerExtension();
}
