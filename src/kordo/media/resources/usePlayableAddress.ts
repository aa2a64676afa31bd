import { useEffect, useState } from 'react';
import { base64ToBytes } from '../../base/text/base64';

const inlineData = /^data:([^;,]+)[^,]*;base64,/i;

export const holdsItsData = (address: string): boolean => inlineData.test(address);

function blobAddress(address: string): string | undefined {
  const [head = '', type] = inlineData.exec(address) ?? [];
  try {
    return URL.createObjectURL(new Blob([base64ToBytes(address.slice(head.length))], { type }));
  } catch {
    return undefined;
  }
}

/** Web views can't seek in a `data:` address, and refuse a long one: its content is played from memory. */
export function usePlayableAddress(address: string): string | undefined {
  const [made, setMade] = useState<{ from: string; address: string }>();
  useEffect(() => {
    if (!holdsItsData(address)) return;
    const blob = blobAddress(address);
    // The player says what is wrong with a broken one.
    setMade({ from: address, address: blob ?? address });
    return () => URL.revokeObjectURL(blob ?? '');
  }, [address]);
  if (!holdsItsData(address)) return address || undefined;
  return made?.from === address ? made.address : undefined;
}
