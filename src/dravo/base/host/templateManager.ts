/*
 * One shared link, which gets the host's setup through a function, when it asks.
 */
import { TemplateManagerLink } from '../../../common/host/TemplateManagerLink';
import { noteLives } from '../editor/noteLives';
import { pageCommands } from './pageCommands';

export const templateManager = new TemplateManagerLink(() => pageCommands().config ?? {}, noteLives);
