/** 32 bits of a random key of 128: enough to tell two keys apart, too few to find one again. */
export function markKey(keyHex: string): string {
  let mark = 0x811c9dc5
  for (const character of keyHex.toLowerCase()) mark = Math.imul(mark ^ character.charCodeAt(0), 0x01000193)
  return (mark >>> 0).toString(16)
}
