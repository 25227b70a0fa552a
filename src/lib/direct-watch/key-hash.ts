/**
 * Returns a short hash of a watch's authentication key. Its 32 bits are enough to tell two keys apart, but
 * not to find out the 128 bits of the key.
 */
export function hashWatchKey(keyHex: string): string {
  let mark = 0x811c9dc5
  for (const character of keyHex.toLowerCase()) mark = Math.imul(mark ^ character.charCodeAt(0), 0x01000193)
  return (mark >>> 0).toString(16)
}
