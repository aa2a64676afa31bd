export { editorIcons as toolbarIcons } from '../../base/widgets/editorIcons';
