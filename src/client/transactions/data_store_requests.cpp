#include "client/transactions/data_store_requests.h"

#include <cstddef>
#include <cstdint>
#include <string>

#include "client/connection/clock_seeded.h"
#include "foundation/containers/indexed_set.h"
#include "foundation/text/numbers/image.h"
#include "process/diagnostics/assertions.h"
#include "process/locks/locks.h"
#include "values/lines.h"

namespace datastore::client {

namespace {

struct Table {
    const std::uint32_t process_key = ::client::clock_seeded_number(); // the second word of every own key
    synchro::TCRITICALSECTION lock{synchro::LockPlace::none};          // guards what follows
    fastset::FASTSET<std::shared_ptr<CDSBASE>, std::uint32_t, "DATASTORE.CLIENT.PKG_DSSET"> PKG_DSSET{1000};
    std::size_t reported_count = 10; // the number of objects at which the next line is written
};

Table& table() {
    static Table& instance = *new Table;
    return instance;
}

} // namespace

TKEY Add_Trans(std::shared_ptr<CDSBASE> object) {
    std::size_t count = 0;
    TKEY key{0, table().process_key};
    {
        const synchro::Guard guard(table().lock);
        key.word_1 = table().PKG_DSSET.Add(std::move(object));
        if (table().PKG_DSSET.Count() == table().reported_count) {
            count = table().reported_count;
            table().reported_count *= 10;
        }
    }
    if (count != 0) {
        cono::Put_Line("DataStore trans count =" + number::image(count) +
                           "  recent entry TB = " + assertutils::Traceback_Image(),
                       cono::Line_Kind::I);
    }
    return key;
}

std::shared_ptr<CDSBASE> Find_Trans(TKEY key) {
    if (key.word_2 != table().process_key) return nullptr;
    const synchro::Guard guard(table().lock);
    return table().PKG_DSSET.Get_Or_Default(key.word_1, nullptr);
}

std::shared_ptr<CDSBASE> Lookup_Trans(TKEY key) {
    if (!Key_Is_Set(key)) throw E_NULL_KEY();
    return Find_Trans(key);
}

void Remove_Trans(TKEY key) {
    if (!Key_Is_Set(key)) throw E_NULL_KEY();
    if (key.word_2 != table().process_key) throw E_FOREIGN_KEY();
    std::shared_ptr<CDSBASE> removed; // destroyed after the lock has been released
    const synchro::Guard guard(table().lock);
    removed = table().PKG_DSSET.Delete(key.word_1);
}

} // namespace datastore::client
