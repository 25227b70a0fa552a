import type { Markup } from '../../../lib/markup'
import { renderEmpty } from '../../common/empty.view'
import type { AppState } from '../../common/state'
import type { NutritionUiState } from '../nutrition-ui'

/** Renders a placeholder for a day that is being loaded, or for which no data is stored. */
export function renderNoNutritionDay(
  { isBusy, isOnline }: Pick<AppState, 'isBusy' | 'isOnline'>,
  { isLoadingDay }: Pick<NutritionUiState, 'isLoadingDay'>,
): Markup {
  return renderEmpty(
    isBusy || isLoadingDay ? 'Загружаю питание' : 'Нет данных за выбранный день',
    isOnline
      ? 'Нажмите «Обновить» или выберите другую дату.'
      : 'Подключитесь к интернету, чтобы загрузить этот день.',
  )
}
