/*
 * Has `blockquote` nodes drawn by BlockquoteView, through the props that boxProps makes for them.
 */
import { Plugin, PluginKey } from 'prosemirror-state';
import { boxProps } from '../../base/blocks/boxProps';
import { BlockquoteView } from './BlockquoteView';

export const blockquotePlugin = () =>
  new Plugin({ key: new PluginKey('blockquote'), props: boxProps('blockquote', BlockquoteView) });
