/*
 * Init switches the translation on for the new thread, and CleanUp puts back what was set before.
 */
#include "playcore/common/se_translated_thread.h"

#include "playcore/common/structured_exception.h"

namespace playcore {

void SETranslatedThread::Init() { translated_before_ = TranslateFaultsOfThisThread(true); }

void SETranslatedThread::CleanUp() { TranslateFaultsOfThisThread(translated_before_); }

}  // namespace playcore
