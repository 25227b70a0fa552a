import type { Markup } from '../../../lib/markup'
import { renderEmpty } from '../../common/empty.view'
import type { AppState } from '../../common/state'
import type { NutritionUiState } from '../nutrition-ui'

/** For a day whose meals are not on the phone, or not yet. */
export function renderNoNutritionDay(
  { isBusy, isOnline }: Pick<AppState, 'isBusy' | 'isOnline'>,
  { isReadingDay }: Pick<NutritionUiState, 'isReadingDay'>,
): Markup {
  return renderEmpty(
    isBusy || isReadingDay ? 'Загружаю питание' : 'Нет данных за выбранный день',
    isOnline
      ? 'Нажмите «Обновить» или выберите другую дату.'
      : 'Подключитесь к интернету, чтобы загрузить этот день.',
  )
}
