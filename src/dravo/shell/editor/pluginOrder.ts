/*
 * Decides which plugins a new editor gets and in what order they are asked. createPlugins returns
 * one flat array of new instances: the undo history, then the filters, then the listeners, then
 * the commands. A listener therefore gets the chance to take a command before the class that
 * normally carries it out. The lists hold classes and are shared by all editors, while the
 * instances belong to the one they were made for. Loading the module also has an effect of its
 * own, as it registers the drag providers before anyone can call createPlugins.
 */
import { UndoRedo } from '../../base/field/UndoRedo';
import { listDrag } from '../../base/lists/listDrag';
import type { BasePlugin } from '../../base/plugins/BasePlugin';
import { Delete } from '../../commands/editing/Delete';
import { ForwardDelete } from '../../commands/editing/ForwardDelete';
import { Redo, Undo } from '../../commands/editing/historyCommands';
import { InsertParagraph } from '../../commands/editing/InsertParagraph';
import { BasicTextFormatter } from '../../commands/formatting/BasicTextFormatter';
import { Strikethrough, Underline } from '../../commands/formatting/decorations';
import { Bounds } from '../../commands/information/Bounds';
import { Changes } from '../../commands/information/Changes';
import { Count } from '../../commands/information/Count';
import { PlainContent } from '../../commands/information/PlainContent';
import { Stats } from '../../commands/information/Stats';
import { AutoCorrectListener } from '../../commands/listeners/AutoCorrectListener';
import { BlankListener } from '../../commands/listeners/BlankListener';
import { DeleteListener } from '../../commands/listeners/DeleteListener';
import { DeletionReachListener } from '../../commands/listeners/DeletionReachListener';
import { EnterListener } from '../../commands/listeners/EnterListener';
import { ForwardDeleteListener } from '../../commands/listeners/ForwardDeleteListener';
import { ImplicitBackspace } from '../../commands/listeners/ImplicitBackspace';
import { NoteListener } from '../../commands/listeners/NoteListener';
import { ResumedWordListener } from '../../commands/listeners/ResumedWordListener';
import { RuleListener } from '../../commands/listeners/RuleListener';
import { SelectedLinesListener } from '../../commands/listeners/SelectedLinesListener';
import { SelectionListener } from '../../commands/listeners/SelectionListener';
import { SmartScrollListener } from '../../commands/listeners/SmartScrollListener';
import { TabListener } from '../../commands/listeners/TabListener';
import { TextInputListener } from '../../commands/listeners/TextInputListener';
import { Indent, Outdent, Tab } from '../../commands/lists/indentCommands';
import { List } from '../../commands/lists/List';
import { ListListener } from '../../commands/lists/ListListener';
import { pageCommandPlugins } from '../../commands/page/pageCommandPlugins';
import { Active } from '../../commands/selection/Active';
import { CaretLocation } from '../../commands/selection/CaretLocation';
import { DiffMode } from '../../commands/selection/DiffMode';
import { Editable } from '../../commands/selection/Editable';
import { Focus } from '../../commands/selection/Focus';
import { SelectAll } from '../../commands/selection/SelectAll';
import { Selection } from '../../commands/selection/Selection';
import { writingCommands, writingListeners } from '../../commands/writingPlugins';
import { Content } from '../../content/Content';
import { ClipboardListener } from '../../content/clipboard/ClipboardListener';
import { Copy, Cut, InsertHtml, InsertText } from '../../content/clipboard/clipboardCommands';
import { Paste } from '../../content/clipboard/Paste';
import { PrePaste } from '../../content/clipboard/PrePaste';
import { Crypt } from '../../content/crypt/Crypt';
import { CryptEdgeListener } from '../../content/crypt/CryptEdgeListener';
import { CryptListener } from '../../content/crypt/CryptListener';
import { DragDropListener } from '../../content/drag/DragDropListener';
import { registerDragProviders } from '../../content/drag/dragProviders';
import { TypeBehindListener } from '../../content/typebehind/TypeBehindListener';
import { mediaCommands, mediaListeners } from '../../media/mediaPlugins';
import { attachmentDrag, imageDrag } from '../../media/resourceDrag';
import { tableDrag } from '../../tables/tableDrag';
import { tableCommands, tableListeners } from '../../tables/tablePlugins';
import { Task } from '../../tasks/Task';
import { TaskListener } from '../../tasks/TaskListener';
import { ControlTodos } from '../../todos/ControlTodos';
import { InsertTodo } from '../../todos/InsertTodo';
import { TodoLineListener } from '../../todos/TodoLineListener';
import { TodoListener } from '../../todos/TodoListener';
import { TodoListListener } from '../../todos/TodoListListener';
import { todoDrag } from '../../todos/todoDrag';
import { All } from './filterChain';

/**
 * These come last in the array, behind every filter and listener, and among themselves they are
 * asked in this order. Each class is built without arguments, so a new one must not require any.
 * The list has no written type; a class that doesn't make a BasePlugin is only noticed by the type
 * checker in createPlugins. The spread groups are copied once, when the module loads: a class
 * added in the source of such a group takes its place here by itself, but changing the group's
 * array at run time has no effect on this list.
 */
const commands = [
  Content,
  Undo,
  Redo,
  Active,
  Editable,
  DiffMode,
  Focus,
  CaretLocation,
  Selection,
  SelectAll,
  Delete,
  ForwardDelete,
  InsertParagraph,
  InsertTodo,
  ControlTodos,
  Task,
  ...mediaCommands,
  ...tableCommands,
  Crypt,
  Copy,
  Cut,
  PrePaste,
  Paste,
  InsertHtml,
  InsertText,
  List,
  Indent,
  Outdent,
  Tab,
  BasicTextFormatter,
  Underline,
  Strikethrough,
  ...writingCommands,
  ...pageCommandPlugins,
  Bounds,
  Changes,
  Count,
  PlainContent,
  Stats,
];

/**
 * Who comes first takes a key, an event or a command that several could take. So a listener for one
 * place (a table's cell, a list's item) stands before those for any place.
 */
const listeners: (new () => BasePlugin)[] = [
  ImplicitBackspace,
  TextInputListener,
  SelectionListener,
  ResumedWordListener,
  RuleListener,
  TypeBehindListener,
  TodoLineListener,
  DeletionReachListener,
  SelectedLinesListener,
  CryptEdgeListener,
  DragDropListener,
  ...tableListeners,
  ...mediaListeners,
  EnterListener,
  BlankListener,
  ListListener,
  TodoListListener,
  TodoListener,
  TaskListener,
  TabListener,
  DeleteListener,
  ForwardDeleteListener,
  ClipboardListener,
  CryptListener,
  AutoCorrectListener,
  SmartScrollListener,
  ...writingListeners,
  // A click that is nobody else's.
  NoteListener,
];

// Runs once, when the module loads, and not for each editor. Unlike the plugins, which are listed
// as classes and built anew, these are finished objects, so all editors on the page work with the
// same five. Anything such an object remembers about a drag is thus shared between editors as
// well. The key names the kind of thing that is dragged. Keeping the call at the top level
// matters: inside createPlugins it would register the same providers again with every new editor.
registerDragProviders({
  image: imageDrag,
  attachment: attachmentDrag,
  list: listDrag,
  todo: todoDrag,
  table: tableDrag,
});

/** Every plugin of a new editor, in the order in which they are asked. */
export const createPlugins = (): BasePlugin[] => [
  new UndoRedo(),
  ...All().elements,
  ...listeners.map(Listener => new Listener()),
  ...commands.map(Command => new Command()),
];
