/*
 * Builds what a contact card shows for values that lead somewhere: a link made from the text, or
 * bare text where the kind of field has none. The classes plug into LinkField by overriding its
 * hooks: createRepresentationElement makes the node for a value, setup may add a choice of kinds,
 * getValue may clean the text, and getHTML may give plain text instead of a link.
 */
import { withScheme } from '../../base/text/addressPatterns';
import { plainTextHTMLFromElement } from '../plainTextHTMLFromElement';
import { setupContextFieldFromFieldInfo } from '../setupContextFieldFromFieldInfo';
import { createLink, LinkField } from './LinkField';

const services = {
  twitter: 'https://twitter.com/',
  linkedin: 'https://www.linkedin.com/in/',
  map: 'https://maps.google.com/?q=',
};

/** A web address as people copy or write it, with or without its scheme, and not just a name. */
const isAddress = (value: string) => /^(?:https?:\/\/|[\w.-]+\.[a-z]+\/)/i.test(value);

export class AddressField extends LinkField {
  override createRepresentationElement(value: string): Node {
    return createLink(services.map + encodeURIComponent(value.trim()), value.trim());
  }
}

export class EmailField extends LinkField {
  override setup(): void {
    super.setup();
    setupContextFieldFromFieldInfo(this.fieldInfo, ['email', 'home', 'work', 'other']);
  }

  override createRepresentationElement(value: string): Node {
    const address = value.trim().replace(/^mailto:/, '');
    return createLink(`mailto:${address}`, address);
  }
}

/** The value is the address itself. */
export class FacebookField extends LinkField {
  override createRepresentationElement(value: string): Node {
    // "x.com/ann" counts as an address and gets a scheme; "x.com" without a slash goes to
    // createLink as it is written.
    return createLink(isAddress(value) ? withScheme(value) : value, value);
  }
}

export class PhoneField extends LinkField {
  override setup(): void {
    super.setup();
    const contexts = ['phone', 'home', 'work', 'mobile', 'main', 'home-fax', 'work-fax', 'other'];
    setupContextFieldFromFieldInfo(this.fieldInfo, contexts);
  }

  override createRepresentationElement(value: string): Node {
    const number = value.trim().replace(/^tel:/, '');
    // The plus sign and blanks are encoded in the address only: "+1 2" reads so, and leads to
    // "tel:%2B1%202".
    return createLink(`tel:${encodeURIComponent(number)}`, number);
  }

  override getHTML(): string {
    // The link is for show; the markup of the field is the bare number.
    return plainTextHTMLFromElement(this.fieldInfo.node);
  }
}

/** A name that may be written with an at sign. */
class NameField extends LinkField {
  override getValue(): string {
    return super.getValue().replace(/^@/, '').trim();
  }
}

export class TwitterField extends NameField {
  override createRepresentationElement(value: string): Node {
    return createLink(services.twitter + encodeURIComponent(value), `@${value}`);
  }
}

export class WeiboField extends NameField {
  override createRepresentationElement(value: string): Node {
    return document.createTextNode(`@${value}`);
  }
}

export class LinkedInField extends LinkField {
  /**
   * Read at construction, in this order, since the next two fields are taken from this element.
   */
  private readonly original = this.fieldInfo.container.querySelector('a[href]');
  private readonly originalHref = this.original?.getAttribute('href') ?? null;
  private readonly originalText = this.original?.textContent ?? null;

  override createRepresentationElement(value: string): Node {
    const isUnchanged = this.originalHref !== null && this.getValue() === this.originalText;
    if (isUnchanged) return createLink(this.originalHref!, value);
    // The card asks for the address; a name will do, too.
    return createLink(
      isAddress(value) ? withScheme(value) : services.linkedin + encodeURIComponent(value),
      value,
    );
  }
}
