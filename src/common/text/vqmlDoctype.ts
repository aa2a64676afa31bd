/** What every saved note begins with; hosts and older clients look for it as it stands. */
export const vqmlDoctype = '<!DOCTYPE vq-note SYSTEM "http://xml.corvanta.com/pub/vqml2.dtd">';
