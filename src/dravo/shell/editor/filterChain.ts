/*
 * Builds the filter part of an editor's plugins. A list of classes fixes the order, and one
 * function makes an instance of each class in that order and returns them in a plugin manager. The
 * list holds classes rather than instances, so two editors never share a filter object made here.
 * A filter's place decides what it gets to see: moved further down, it meets incoming content
 * after more of the others have worked on it, and outgoing content before them.
 */
import type { BasePlugin } from '../../base/plugins/BasePlugin';
import { PluginManager } from '../../base/plugins/PluginManager';
import { CodeBlockFilter } from '../../commands/code/CodeBlockFilter';
import { BasicTextFormatterFilter } from '../../commands/formatting/BasicTextFormatterFilter';
import { FontSizeFilter } from '../../commands/formatting/FontSizeFilter';
import { IndentFilter } from '../../commands/lists/IndentFilter';
import { ListFilter } from '../../commands/lists/ListFilter';
import { PhoneFilter } from '../../commands/phone/PhoneFilter';
import { CommentFilter } from '../../comments/CommentFilter';
import { CryptFilter } from '../../content/crypt/CryptFilter';
import { CopyFilter } from '../../content/filters/CopyFilter';
import { DarkModeFilter } from '../../content/filters/DarkModeFilter';
import { GDocsFilter } from '../../content/filters/GDocsFilter';
import { MetadataFilter } from '../../content/filters/MetadataFilter';
import { MSOfficeFilter } from '../../content/filters/MSOfficeFilter';
import { NormalizeFilter } from '../../content/filters/NormalizeFilter';
import { PasteFilter } from '../../content/filters/PasteFilter';
import { SectionBreakFilter } from '../../content/filters/SectionBreakFilter';
import { VqmlFilter } from '../../content/filters/VqmlFilter';
import { ZoomScaleFilter } from '../../content/filters/ZoomScaleFilter';
import { ResourceFilter } from '../../media/resources/ResourceFilter';
import { RichlinkFilter } from '../../media/richlinks/RichlinkFilter';
import { TableFilter } from '../../tables/TableFilter';
import { TaskFilter } from '../../tasks/TaskFilter';
import { TodoFilter } from '../../todos/TodoFilter';

/**
 * What comes in passes these filters from the first to the last, and what goes out from the last to
 * the first; each relies on the ones before it.
 */
const chain: (new () => BasePlugin)[] = [
  VqmlFilter,
  GDocsFilter,
  MSOfficeFilter,
  MetadataFilter,
  CommentFilter,
  TodoFilter,
  IndentFilter,
  NormalizeFilter,
  PasteFilter,
  CryptFilter,
  ResourceFilter,
  RichlinkFilter,
  SectionBreakFilter,
  TableFilter,
  TaskFilter,
  BasicTextFormatterFilter,
  ListFilter,
  CodeBlockFilter,
  FontSizeFilter,
  ZoomScaleFilter,
  CopyFilter,
  PhoneFilter,
  DarkModeFilter,
];

/** A new filter of each kind, in the chain's order. */
export function All(): PluginManager<BasePlugin> {
  const filters = new PluginManager<BasePlugin>();
  // The constructors get no arguments, so a filter has to be usable, or be set up later, without
  // being told here which editor it serves. Adding in list order is what carries the order over to
  // callers that read the manager's elements.
  for (const Filter of chain) filters.add(new Filter());
  return filters;
}
