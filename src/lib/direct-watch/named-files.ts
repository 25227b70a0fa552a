/*
 * Gathers the file descriptions from the packets of a probe in a map, so that a file that was both
 * listed and sent appears once, and sorts the result.
 */
import { compareText } from '../compare-text'
import { isDefined } from '../guards'
import type { DirectWatchActivityFile } from './packet-record'
import type { DirectWatchProbeResult } from './result-records'
import { getDirectWatchPackets } from './workout-times'

/** Returns every file that the watch has listed or sent, newest first. */
export function collectDirectWatchActivityFiles(probe: DirectWatchProbeResult): DirectWatchActivityFile[] {
  const files = new Map<string, DirectWatchActivityFile>()
  for (const { activityFiles = [], activityFile } of getDirectWatchPackets(probe)) {
    // `activityFile` comes last, so it replaces a listed description with the same key. Later
    // packets likewise replace earlier ones.
    for (const file of [...activityFiles, activityFile].filter(isDefined)) files.set(getFileKey(file), file)
  }
  return [...files.values()].sort(
    (left, right) => compareText(right.timestamp, left.timestamp) || compareText(left.idHex, right.idHex),
  )
}

/**
 * Without an ID, the time and the type codes identify the file. Missing parts stay empty but keep
 * their colon.
 */
const getFileKey = ({ idHex, timestamp, type, subtype, detailType }: DirectWatchActivityFile): string =>
  idHex ?? [timestamp, type, subtype, detailType].map(part => part ?? '').join(':')
