/*
 * Sets up a page with AI and user settings, sends partial updates with nulls in them, and checks
 * that the nulls left the earlier values standing. It runs once for the mind map and once for the
 * outline.
 */
import { expect, test } from 'vitest';
import type { MindMap } from '../core/MindMap';
import { appStore } from '../outline/store/appStore';
import { cores } from './cores';
import { MindMapPage } from './MindMapPage';
import { standingHost } from './testing/standingHost';

const told = standingHost();

test.each([false, true])(
  'what the host leaves open about the AI and the user stays as it was, in the outline: %s',
  async isOutline => {
    document.body.innerHTML = '<div id="tree__container"></div>';
    const page = new MindMapPage(cores);
    // The list is shared by both runs; a 'contentLoaded' left from the first would end the wait
    // below too early.
    told.length = 0;
    const aiConfig = { clientEnabled: false, helpMeWriteEnabled: true };
    const rte = { locale: 'en', platform: 'mac', aiConfig };
    page.setup({ outlineModeEnabled: isOutline, user: { mobile: '1' }, rte });
    await expect.poll(() => told).toContain('contentLoaded');
    page.execCommand('aiClientEnable', { clientEnabled: true, helpMeWriteEnabled: null });
    page.execCommand('updateUserInfo', '{"name":"Ann","mobile":null}');
    // The outline keeps its settings in a store, the mind map in its core.
    const known = isOutline ? appStore.getState() : (page.editorDelegator as unknown as MindMap).configs;
    for (const { aiConfig, user } of [known, page.configs!]) {
      expect(aiConfig).toMatchObject({ clientEnabled: true, helpMeWriteEnabled: true });
      expect(user).toEqual({ mobile: '1', name: 'Ann' });
    }
    page.cleanup();
  },
);
