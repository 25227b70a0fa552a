/** The moment of an observation follows the rule of every reported time. */
export { isReportedIsoTimestamp as isReadinessIsoTimestamp } from '../reported-time'
