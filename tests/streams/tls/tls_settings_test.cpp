#include "streams/tls/tls_settings.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "process/arguments/arguments.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

using namespace tls_params;
using enum TTLSLEVEL;
using enum TTLSROLE;

namespace {

struct Side : testing::Test {
    TestSettings settings;
    const std::string root = settings.directory().path();

    Side() {
        arguments::Application_Name = "APP";
        std::filesystem::create_directory(root + "/tls_test");
        for (const char* name : {"own", "trusted", "tls_test/client_certificate.pem", "tls_test/client_key.pem",
                                 "tls_test/server_certificate.pem", "tls_test/server_key.pem"}) {
            std::ofstream(root + "/" + name) << name;
        }
        registrykey::Write_String(registrykey::Base_Key() + "InstallDir", root);
    }
    void set(TTLSROLE role, const std::string& name, const std::string& value) const {
        const std::string section = role == TLS_CLIENT_CONNECT ? "TLS_Client" : "TLS_Server";
        registrykey::Write_String(registrykey::Base_Key() + "cfg_APP\\" + section + "\\" + name, value);
    }
    TTLSPARAMS params(TTLSROLE role, const std::string& certificate, const std::string& key, const std::string& trusted) const {
        set(role, "TLS_CertFile", certificate);
        set(role, "TLS_KeyFile", key);
        set(role, "TLS_TrustedCerts", trusted);
        return Get_Params(role);
    }
};

} // namespace

TEST_F(Side, LevelFollowsFromTheFilesThatAreNamed) {
    const TTLSPARAMS none;
    const std::string own = root + "/own";
    const std::string trusted = root + "/trusted";

    EXPECT_EQ(Get_Params(TLS_SERVER_ACCEPT), none);
    EXPECT_EQ(params(TLS_SERVER_ACCEPT, "", own, trusted), none);
    EXPECT_EQ(params(TLS_SERVER_ACCEPT, own, "[test]", ""),
              (TTLSPARAMS{TLSL_TLSNOPEERAUTH, TLS_SERVER_ACCEPT, "own", "tls_test/server_key.pem", {}}));
    EXPECT_EQ(params(TLS_SERVER_ACCEPT, "[test]", own, trusted),
              (TTLSPARAMS{TLSL_TLSPEERAUTH, TLS_SERVER_ACCEPT, "tls_test/server_certificate.pem", "own", {"trusted"}}));

    EXPECT_EQ(params(TLS_CLIENT_CONNECT, own, own, ""), none);
    EXPECT_EQ(params(TLS_CLIENT_CONNECT, "[TEST]", "", trusted),
              (TTLSPARAMS{TLSL_TLSPEERAUTH, TLS_CLIENT_CONNECT, "", "", {"trusted"}}));
    EXPECT_EQ(
        params(TLS_CLIENT_CONNECT, "[test]", "[test]", "[test]"),
        (TTLSPARAMS{TLSL_TLSPEERAUTH, TLS_CLIENT_CONNECT, "tls_test/client_certificate.pem", "tls_test/client_key.pem", {""}}));
}

// OpenSSL would only say that it has found no certificate, and a missing certificate of this side's own is no error for it.
TEST_F(Side, FilesThatCannotBeReadAreNamed) {
    const WrittenLines lines;
    params(TLS_CLIENT_CONNECT, root + "/own", "", root + "/trusted");
    EXPECT_EQ(WrittenLines::take(), std::vector<std::string>());
    params(TLS_CLIENT_CONNECT, root + "/own", root + "/lost_key", root + "/lost");
    EXPECT_EQ(WrittenLines::take(), (std::vector<std::string>{"E TLS: The file " + root + "/lost_key cannot be read.",
                                                              "E TLS: The file " + root + "/lost cannot be read."}));
}

TEST_F(Side, RequiredLevel) {
    EXPECT_EQ(Read_Required_Level(TLS_SERVER_ACCEPT), TLSL_NONE);
    set(TLS_SERVER_ACCEPT, "TLS_RequiredLevel", "tlsPeerAuth");
    EXPECT_EQ(Read_Required_Level(TLS_SERVER_ACCEPT), TLSL_TLSPEERAUTH);
    EXPECT_EQ(Read_Required_Level(TLS_CLIENT_CONNECT), TLSL_NONE);
    set(TLS_CLIENT_CONNECT, "TLS_RequiredLevel", "TLSNoPeerAuth");
    EXPECT_EQ(Read_Required_Level(TLS_CLIENT_CONNECT), TLSL_TLSNOPEERAUTH);
    set(TLS_CLIENT_CONNECT, "TLS_RequiredLevel", "something");
    EXPECT_EQ(Read_Required_Level(TLS_CLIENT_CONNECT), TLSL_NONE);
}

TEST_F(Side, TheKernelsNameTakesNothingAway) {
    arguments::Application_Name_At_Start = "APP";
    set(TLS_CLIENT_CONNECT, "TLS_RequiredLevel", "TLSPeerAuth");
    const TTLSPARAMS first = params(TLS_CLIENT_CONNECT, "", "", root + "/trusted");
    const auto expect = [](const TTLSPARAMS& wanted) {
        EXPECT_EQ(Get_Params(TLS_CLIENT_CONNECT), wanted);
        EXPECT_EQ(Read_Required_Level(TLS_CLIENT_CONNECT), TLSL_TLSPEERAUTH);
    };

    arguments::Application_Name = "Checks";
    const std::string key = registrykey::Base_Key() + "cfg_Checks\\TLS_Client\\";
    expect(first);
    registrykey::Write_String(key + "TLS_TrustedCerts",
                              root + "/own"); // with only these, the kernel could choose not to encrypt
    expect(first);
    registrykey::Write_String(key + "TLS_RequiredLevel", "TLSPeerAuth");
    expect({TLSL_TLSPEERAUTH, TLS_CLIENT_CONNECT, "", "", {"own"}});
    arguments::Application_Name_At_Start = "";
}

// One section may name the files, and the other one the required level.
TEST_F(Side, TheHigherRequirementOfBothNamesHolds) {
    const std::string base = registrykey::Base_Key();
    const auto write = [&](const std::string& application, const std::string& name, const std::string& value) {
        registrykey::Write_String(base + "cfg_" + application + "\\TLS_Server\\" + name, value);
    };
    for (const char* const file : {"TLS_CertFile", "TLS_KeyFile", "TLS_TrustedCerts"}) write("", file, root + "/own");
    for (const char* const file : {"TLS_CertFile", "TLS_KeyFile"}) write("Checks", file, root + "/trusted");
    write("Checks", "TLS_RequiredLevel", "TLSNoPeerAuth");
    for (const char* const name : {"Checks", "Other"}) {
        arguments::Application_Name = name;
        EXPECT_EQ(Get_Params(TLS_SERVER_ACCEPT), (TTLSPARAMS{TLSL_TLSPEERAUTH, TLS_SERVER_ACCEPT, "own", "own", {"own"}}));
        EXPECT_EQ(Read_Required_Level(TLS_SERVER_ACCEPT), name == std::string("Checks") ? TLSL_TLSNOPEERAUTH : TLSL_NONE);
    }
}

TEST_F(Side, NothingFallsBelowTheFirstConnection) {
    for (const TTLSROLE role : {TLS_CLIENT_CONNECT, TLS_SERVER_ACCEPT}) {
        set(role, "TLS_RequiredLevel", "TLSNoPeerAuth");
        const TTLSPARAMS first = params(role, root + "/own", root + "/own", root + "/own");
        Hold_Level(role);
        EXPECT_EQ(params(role, "", "", ""), first);
        set(role, "TLS_RequiredLevel", "");
        EXPECT_EQ(Read_Required_Level(role), TLSL_TLSNOPEERAUTH);
        set(role, "TLS_RequiredLevel", "TLSPeerAuth");
        const TTLSPARAMS renewed = params(role, root + "/own", root + "/own", root + "/trusted");
        EXPECT_EQ(renewed.Trusted, std::vector<std::string>{"trusted"});
        EXPECT_EQ(Read_Required_Level(role), TLSL_TLSPEERAUTH);

        registrykey::Delete_Tree(registrykey::Base_Key() + "cfg_APP");
        Hold_Level(role); // restores the level for the next test
        EXPECT_EQ(Get_Params(role), TTLSPARAMS());
    }
}
