import type { Markup } from '../../lib/markup'
import type { CoachAiReview } from '../../types/coach-review'
import type { CoachDayData } from '../../types/training-day'

export const renderCoachAiReviewCard = (
  _dayData: CoachDayData,
  _review: CoachAiReview | null,
  _reviewHistory: readonly CoachAiReview[],
  _isBusy: boolean,
): Markup | null => null
