/** The time of an observation has the same format as all reported times. */
export { isReportedIsoTimestamp as isReadinessIsoTimestamp } from '../reported-time'
