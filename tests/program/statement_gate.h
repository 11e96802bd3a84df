// Keeps a connection busy for as long as a test needs: a statement that calls `wait_for_gate()` ends when the test opens the
// gate.
//
//     const StatementGate gate(database);   // with PostgreSQL
//     kernel.send(statement("SELECT wait_for_gate()"));
//     ...
//     gate.open();
#pragma once

#include "tests/odbc/test_database.h"

class StatementGate {
public:
    explicit StatementGate(const TestDatabase& database) : database_(database) {
        database.client("CREATE TABLE gate (id INTEGER);"
                        "CREATE FUNCTION wait_for_gate() RETURNS INTEGER LANGUAGE plpgsql AS $$ BEGIN "
                        "WHILE NOT EXISTS (SELECT FROM gate) LOOP PERFORM pg_sleep(0.01); END LOOP; RETURN 1; END $$;");
    }
    void open() const { database_.client("INSERT INTO gate VALUES (1);"); }
    void shut() const { database_.client("DELETE FROM gate;"); }

private:
    const TestDatabase& database_;
};
