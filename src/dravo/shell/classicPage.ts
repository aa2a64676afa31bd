import { VQ } from './page';
import './classic.css';

// The page of the oldest editor, with this one in its place.

const fireUpAndroid = VQ.fireUpAndroid.bind(VQ);

VQ.fireUpAndroid = () => {
  // Styles and commands know the field by its tag.
  const field = document.createElement('vq-note');
  const given = document.getElementById('vq-note');
  field.id = 'vq-note';
  field.append(...(given?.childNodes ?? []));
  given?.replaceWith(field);
  // This page's host sets up as soon as it is told that the page has loaded.
  VQ.listeners.on('ready', () => {
    VQ.listeners.remove('ready');
    fireUpAndroid();
  });
};
