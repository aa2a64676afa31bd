/*
 * Gathers the media plugins into two lists, one of listeners and one mostly of commands, for
 * whoever sets up an editor. They hold classes and not instances, so that nothing is constructed
 * when this module loads.
 */
import type { BasePlugin } from '../base/plugins/BasePlugin';
import { AccentuateListener } from './images/AccentuateListener';
import { Annotate } from './images/Annotate';
import { FullSize } from './images/FullSize';
import { ImgListener } from './images/ImgListener';
import { Contextmenudom } from './menus/Contextmenudom';
import { InsertDrawing } from './menus/InsertDrawing';
import { Locateresources } from './menus/Locateresources';
import { Setrangeincurrmouse } from './menus/Setrangeincurrmouse';
import { Resources } from './resources/Resources';
import { RichlinkListener } from './richlinks/RichlinkListener';
import { AttachmentListener } from './tiles/AttachmentListener';
import { FindBlock } from './tiles/FindBlock';
import { ForceRenderResource } from './tiles/ForceRenderResource';

/**
 * A constructor without arguments: a plugin that needs some can't join these lists.
 */
type PluginClass = new () => BasePlugin;

/** They take only what happens on a file, a card or a picture. */
export const mediaListeners: PluginClass[] = [
  AttachmentListener,
  RichlinkListener,
  ImgListener,
  AccentuateListener,
];

/**
 * Unlike the listeners, these include commands that the host calls by name, such as the one that
 * inserts a drawing.
 */
export const mediaCommands: PluginClass[] = [
  Resources,
  ForceRenderResource,
  FindBlock,
  Locateresources,
  FullSize,
  Annotate,
  InsertDrawing,
  Contextmenudom,
  Setrangeincurrmouse,
];
